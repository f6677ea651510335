import type { AudioDeviceType, Device } from '../../media/MediaDevices';

const isBuiltIn = ({ deviceId }: Device) => /speaker|earpiece/.test(deviceId);

/** What the speaker button does: nothing with a headset, otherwise it lists the outputs or switches the loudspeaker. */
export function speakerButton(current: AudioDeviceType, others: readonly Device[]) {
  if (current === 'headset') return 'headset';
  const hasChoice = current === 'bluetooth' || others.length > 1 || others.some((other) => !isBuiltIn(other));
  return hasChoice ? 'choose' : 'switch';
}

export function outputName({ label }: Device): string {
  if (/speaker/i.test(label)) return '扬声器';
  return /earpiece/i.test(label) ? '听筒' : label;
}
