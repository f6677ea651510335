import { useSignal } from '@preact/signals';
import { twoDigits } from '../../../core/dates';
import { countDownWithUnits } from '../../../core/durations';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { Wheel, Wheels } from '../../../ui/moving/Wheel';
import { showNotice } from '../../../ui/overlays/notice';
import { Panel } from '../../../ui/pages/Panel';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyTextButton } from '../../../ui/small/buttons';
import { switchFor } from '../../preferences/commonRows';

const SECONDS_STEP = 5;
const wheelItems = (step: number) => Array.from({ length: 60 / step }, (_, at) => twoDigits(at * step));
const MINUTES = wheelItems(1);
const SECONDS = wheelItems(SECONDS_STEP);

interface PickerProps {
  seconds: number;
  onPicked: (seconds: number) => void;
}

function CountDownTimePicker({ seconds, onPicked }: PickerProps) {
  const [minute, second] = [Math.floor(seconds / 60), seconds % 60];
  return (
    <Wheels>
      <Wheel
        label="分"
        unit="分"
        loops
        items={MINUTES}
        index={minute}
        onChange={(next) => onPicked(next * 60 + second)}
      />
      <Wheel
        label="秒"
        unit="秒"
        loops
        items={SECONDS}
        index={second / SECONDS_STEP}
        onChange={(next) => onPicked(minute * 60 + next * SECONDS_STEP)}
      />
    </Wheels>
  );
}

/** Sets up the speaking count-down. */
export default function CreateCountDownContent({ page }: { page: Page<'/CreateCountDown'> }) {
  const { speakCountDownTime, speakTimeoutSet } = userDefault;
  const keepTiming = useSignal(speakTimeoutSet.value);
  const seconds = useSignal(Math.floor(Number(speakCountDownTime.value)) || 0);
  const start = () => {
    if (!seconds.value) return void showNotice('倒计时时长不可为0秒');
    speakTimeoutSet.value = keepTiming.value;
    if (speakCountDownTime.save(String(seconds.value))) page.close('startCountDown');
    else void showNotice('开始失败,请重新尝试');
  };
  return (
    <Panel
      page={page}
      title="倒计时"
      leading={<CancelButton onClick={() => page.close()} />}
      actions={
        <MyOnlyTextButton data-harm onClick={start}>
          开始
        </MyOnlyTextButton>
      }
    >
      <RowSection
        title="设置"
        rows={[
          {
            title: '发言超时后，计时器继续计时',
            ...switchFor(keepTiming),
          },
          {
            title: '倒计时时长',
            value: countDownWithUnits(seconds.value),
            below: () => (
              <CountDownTimePicker
                seconds={seconds.value}
                onPicked={(picked) => {
                  seconds.value = picked;
                }}
              />
            ),
          },
        ]}
      />
    </Panel>
  );
}
