import { useSignal, useSignalEffect } from '@preact/signals';
import { User } from 'lucide';
import { isNetworkAvailable } from '../../core/network';
import { truncate } from '../../core/truncate';
import { Icon } from './Icon';
import styles from './MVAvatar.module.css';

const COLORS = [
  '#ff6352',
  '#52c2ff',
  '#ffb952',
  '#ffe552',
  '#5fc58d',
  '#3fdbee',
  '#5296ff',
  '#6378e3',
  '#ff83b5',
];

/** The colour of a name, the same on every device. */
function nameColor(name: string): string {
  let hash = 0;
  for (const character of name) hash = (hash * 31 + (character.codePointAt(0) ?? 0)) % 2 ** 32;
  const place = hash % 18;
  return COLORS[Math.min(place, 17 - place)] as string;
}

interface Props {
  name: string;
  /** In `dw`. */
  size?: number;
  imageUrl?: string;
}

function Picture({ url }: { url: string }) {
  const failed = useSignal(false);
  useSignalEffect(() => {
    if (isNetworkAvailable.value) failed.value = false;
  });
  if (failed.value) return null;
  return (
    // The browser sends a cookie to the address that it is for, and to no other.
    <img
      src={url}
      alt=""
      loading="lazy"
      referrerpolicy="no-referrer"
      onError={() => {
        failed.value = true;
      }}
    />
  );
}

/** A person's picture, else the first two characters of the name. */
export function MVAvatar({ name, size = 40, imageUrl }: Props) {
  const length = `calc(${size} * var(--dw))`;
  const box = { width: length, height: length, fontSize: `calc(${size * 0.35} * var(--dw) * var(--font))` };
  if (!imageUrl)
    return (
      <span class={styles.avatar} style={{ ...box, background: nameColor(name) }} aria-hidden="true">
        {truncate(name.replace(/\s/g, ''), 2)}
      </span>
    );
  return (
    <span class={`${styles.avatar} ${styles.picture}`} style={box}>
      <Icon icon={User} size={size * 0.6} />
      <Picture key={imageUrl} url={imageUrl} />
    </span>
  );
}
