import { Radio, Settings, SwitchCamera, Volume2, VolumeX } from 'lucide';
import { useState } from 'preact/hooks';
import type { Page } from '../../../core/navigation';
import { isTv } from '../../../core/screen';
import { userDefault } from '../../../core/UserDefault';
import { MyTextField } from '../../../ui/fields/MyTextField';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { CreateMeetingViewModel } from './CreateMeetingViewModel';
import { Option, Preview } from './Preview';
import styles from './Preview.module.css';

function Bar({ model }: { model: CreateMeetingViewModel }) {
  const { preview } = model;
  return (
    <>
      {userDefault.createMeetType.value && (
        <MyOnlyIconButton icon={Radio} size={24} label="研讨会选项" onClick={model.clickLiveSet} />
      )}
      {preview.track.value && preview.hasSeveralCameras.value && (
        <MyOnlyIconButton icon={SwitchCamera} size={24} label="切换摄像头" onClick={preview.updateCamera} />
      )}
      <MyOnlyIconButton icon={Settings} size={24} label="会议设置" onClick={model.gotoSettings} />
    </>
  );
}

/** Starts an instant meeting. Shows the user's camera before that. */
export default function CreateMeetingPage({ page }: { page: Page<'/CreateMeeting'> }) {
  const [model] = useState(() => new CreateMeetingViewModel(page.signal));
  const { joinMeetSpeakerOpen } = userDefault;
  return (
    <Preview
      page={page}
      preview={model.preview}
      bar={<Bar model={model} />}
      theme={
        <>
          <small>会议主题</small>
          <div class={styles.field} style={{ '--length': model.theme.value.length }}>
            <MyTextField
              text={model.theme}
              hintText="请输入会议主题"
              maxL={30}
              isShowClear={!isTv.value}
              autoFocus={!isTv.value}
            />
          </div>
        </>
      }
      options={
        <Option
          label="扬声器"
          icons={[Volume2, VolumeX]}
          isOn={joinMeetSpeakerOpen.value}
          onClick={() => {
            joinMeetSpeakerOpen.value = !joinMeetSpeakerOpen.value;
          }}
        />
      }
      start={{ title: '开始会议', run: model.clickCreateBtn }}
    />
  );
}
