import { useSignal } from '@preact/signals';
import { FileMusic, FileVideoCamera, type IconNode } from 'lucide';
import { navigation } from '../../core/navigation';
import { RowSection } from '../../ui/rows/OneRowItem';
import { Icon } from '../../ui/small/Icon';
import { PlayButton, SeekBar } from './controls';
import styles from './Files.module.css';
import type { RecordedFile } from './recordedMeetings';
import { usePlayer } from './usePlayer';

interface RowProps {
  icon: IconNode;
  name: string;
  isOpen?: boolean;
  onPressed: () => void;
}

const FileRow = ({ icon, name, isOpen, onPressed }: RowProps) => (
  <button type="button" class={styles.file} aria-expanded={isOpen} onClick={onPressed}>
    <Icon icon={icon} />
    <span class={styles.name}>{name}</span>
    <span class={styles.open}>打开</span>
  </button>
);

function AudioPlayer({ path }: { path: string }) {
  const player = usePlayer<HTMLAudioElement>(path);
  return (
    <div class={styles.player}>
      {/* biome-ignore lint/a11y/useMediaCaption: recordings have no captions */}
      <audio ref={player.ref} preload="auto" />
      <SeekBar player={player} />
      <PlayButton player={player} />
    </div>
  );
}

/** An audio recording. Its row opens and closes the player. */
function AudioCell({ name, path }: RecordedFile) {
  const isOpen = useSignal(false);
  const toggle = () => {
    isOpen.value = !isOpen.value;
  };
  return (
    <div>
      <FileRow icon={FileMusic} name={name} isOpen={isOpen.value} onPressed={toggle} />
      {isOpen.value && <AudioPlayer path={path} />}
    </div>
  );
}

const VideoCell = ({ name, path }: RecordedFile) => (
  <FileRow icon={FileVideoCamera} name={name} onPressed={() => void navigation.open('/VideoPage', path)} />
);

const CELLS = { audio: AudioCell, video: VideoCell };

/** The recordings of a meeting. Tapping one plays it. */
export const Files = ({ files }: { files: readonly RecordedFile[] }) => (
  <RowSection>
    {files.map((file) => {
      const Cell = CELLS[file.kind];
      return <Cell key={file.path} {...file} />;
    })}
  </RowSection>
);
