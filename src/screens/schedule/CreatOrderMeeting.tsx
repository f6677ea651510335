import { useState } from 'preact/hooks';
import { ConferenceType, conferenceName } from '../../api/records/meeting';
import type { ReservationSettings } from '../../api/records/reservation';
import { timeZoneOf } from '../../core/dates';
import { durationName } from '../../core/durations';
import { navigation, type Page } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { hasCalendar } from '../../platform/calendar';
import { MyTextField } from '../../ui/fields/MyTextField';
import { TitledPage } from '../../ui/pages/TitledPage';
import { DatePickOnlyTime, showTvTimePick } from '../../ui/pickers/DatePickOnlyTime';
import { RowSection } from '../../ui/rows/OneRowItem';
import { CancelButton, MyOnlyTextButton } from '../../ui/small/buttons';
import { confirmDiscard } from '../confirmDiscard';
import { choiceRow, passwordRows, switchFor, WAITING_ROOM } from '../preferences/commonRows';
import styles from './CreatOrderMeeting.module.css';
import { CreatOrderMeetingViewModel } from './CreatOrderMeetingViewModel';
import { startText } from './times';

/** The form for a new meeting, or for changing a scheduled one. */
export default function CreatOrderMeeting({ page }: { page: Page<'/CreatOrderMeeting'> }) {
  const [model] = useState(() => new CreatOrderMeetingViewModel(page));
  const [cancel] = useState(() => confirmDiscard(page, model.hasChanges));
  const { isEdit, isWebinar, start, durationMinutes, settings } = model;
  const setDuration = (chosen = durationMinutes.value) => {
    durationMinutes.value = chosen;
  };
  const setting = (key: keyof ReservationSettings, title: string, subTitle?: string) => ({
    title,
    subTitle,
    switchOn: settings.value[key] === 1,
    switchChange: (on: boolean) => model.change({ [key]: Number(on) }),
  });
  const duration = { title: '时长', value: durationName(durationMinutes.value) };
  return (
    <TitledPage
      title="预定会议"
      back={false}
      left={<CancelButton onClick={cancel} />}
      right={<MyOnlyTextButton onClick={model.save}>完成</MyOnlyTextButton>}
    >
      <RowSection title="会议主题">
        <MyTextField
          class={styles.theme}
          text={model.theme}
          label="会议主题"
          hintText={model.defaultTheme.value}
          maxL={30}
          isShowClear
        />
      </RowSection>
      <RowSection
        title="会议设置"
        rows={[
          {
            title: '类型',
            rightTitle: conferenceName(isWebinar ? ConferenceType.webinar : ConferenceType.video),
          },
          { title: '开始', value: startText(start.value), onPressed: model.chooseStart },
          isTv.value
            ? { ...duration, onPressed: async () => setDuration(await showTvTimePick(durationMinutes.value)) }
            : {
                ...duration,
                below: () => <DatePickOnlyTime minutes={durationMinutes.value} onChange={setDuration} />,
              },
          { title: '时区', rightTitle: timeZoneOf(start.value).name },
          !isTv.value &&
            hasCalendar() && {
              title: '添加到日历',
              switchOn: model.isSaveCalendar.value,
              switchChange: model.calendarSwitchChange,
            },
        ]}
      />
      {isWebinar && (
        <RowSection
          title="邀请链接"
          rows={[
            {
              title: '直播选项',
              rightTitle: '设置',
              onPressed: () => navigation.open('/LiveMeetOptions', model.liveOptions),
            },
          ]}
        />
      )}
      <RowSection
        rows={[
          {
            title: '使用随机会议号码',
            switchDisabled: isEdit,
            ...switchFor(model.isRandomMeetingId),
          },
        ]}
        note="如果启用选项，会议号码将由系统自动生成"
      />
      <RowSection
        title="安全"
        rows={[
          ...passwordRows('会议密码', '只有正确输入密码可以加入会议', model.password),
          setting('is_enable_waiting_room', ...WAITING_ROOM),
          setting('is_allow_join_before_host', '在主持人进入前加入', '开启后，允许在主持人进入前加入会议'),
        ]}
      />
      <RowSection
        title="入会选项"
        rows={[
          setting('is_open_participant_video_when_join', '入会时所有人视频开启'),
          choiceRow(
            '入会时所有人静音开启',
            'muteType',
            () => settings.value.participant_join_mute_type,
            (id) => model.change({ participant_join_mute_type: Number(id) }),
          ),
        ]}
      />
    </TitledPage>
  );
}
