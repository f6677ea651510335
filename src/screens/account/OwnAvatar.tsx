import { userDefault } from '../../core/UserDefault';
import { addressOfAvatar } from '../../platform/servedMedia';
import { MVAvatar } from '../../ui/small/MVAvatar';

/** The avatar of the signed-in user. `size` is in `dw`. */
export function OwnAvatar({ size }: { size: number }) {
  const avatar = userDefault.userAvatar.value;
  const imageUrl = avatar ? addressOfAvatar(avatar) : undefined;
  return <MVAvatar name={userDefault.userName.value ?? ''} size={size} imageUrl={imageUrl} />;
}
