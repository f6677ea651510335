import { userDefault } from '../../core/UserDefault';
import { avatarUrl } from '../../platform/protectedFiles';
import { MVAvatar } from '../../ui/small/MVAvatar';

/** The avatar of the signed-in user. `size` is in `dw`. */
export function OwnAvatar({ size }: { size: number }) {
  const avatar = userDefault.userAvatar.value;
  const imageUrl = avatar ? avatarUrl(avatar) : undefined;
  return <MVAvatar name={userDefault.userName.value ?? ''} size={size} imageUrl={imageUrl} />;
}
