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

/** Returns the background colour for a name. It is the same on every device. */
function nameColor(name: string): string {
  let hash = 0;
  for (const character of name) hash = (hash * 31 + (character.codePointAt(0) ?? 0)) % 2 ** 32;
  const index = hash % 18;
  return COLORS[Math.min(index, 17 - index)] as string;
}

interface Props {
  name: string;
  /** In `dw`. */
  size?: number;
  imageUrl?: string;
}

function Photo({ url }: { url: string }) {
  const hasFailed = useSignal(false);
  useSignalEffect(() => {
    if (isNetworkAvailable.value) hasFailed.value = false;
  });
  if (hasFailed.value) return null;
  return (
    // The service authorises the request by a cookie, so the URL needs no token.
    <img
      src={url}
      alt=""
      loading="lazy"
      referrerpolicy="no-referrer"
      onError={() => {
        hasFailed.value = true;
      }}
    />
  );
}

/** A photo, or the first two characters of the name. */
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
    <span class={`${styles.avatar} ${styles.photo}`} style={box}>
      <Icon icon={User} size={size * 0.6} />
      <Photo key={imageUrl} url={imageUrl} />
    </span>
  );
}
