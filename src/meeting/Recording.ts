import { computed, signal } from '@preact/signals';
import { RecordingState } from '../api/records/meeting';
import type { Meeting } from './Meeting';

/** What of the meeting is recorded, in the cloud or by members on their devices. */
export class Recording {
  readonly #noticeOpen = signal(false);
  #noticeShown = false;

  readonly cloud = computed(() => {
    const { cloud_recording_status } = this.meeting.meetingInfo.value;
    if (cloud_recording_status === RecordingState.on) return 'recording';
    return cloud_recording_status === RecordingState.paused ? 'pause' : 'unRecord';
  });
  /** The notice that the meeting is recorded, with the choice to leave, is on screen. */
  readonly isNoticeOpen = computed(() => this.#noticeOpen.value);

  constructor(private readonly meeting: Meeting) {}

  /** The person goes on with the meeting. */
  closeNotice() {
    this.#noticeOpen.value = false;
  }

  /** Whoever comes into a meeting that is recorded learns it at once. */
  noticeRunning() {
    if (this.cloud.value === 'recording' || this.meeting.meetingInfo.value.local_recording_num)
      this.#openNotice();
  }

  cloudStarted(memid: string) {
    this.#setCloud(RecordingState.on);
    if (memid === this.meeting.selfMember.memid) this.meeting.tell('本场会议已开启云录制');
    else this.#openNotice();
  }

  cloudPaused() {
    this.#setCloud(RecordingState.paused);
    this.meeting.tell('云录制已暂停');
  }

  cloudResumed() {
    this.#setCloud(RecordingState.on);
    this.meeting.tell('云录制已恢复');
  }

  cloudStopped() {
    this.#setCloud(RecordingState.off);
    this.closeNotice();
    this.meeting.tell('云录制已结束');
  }

  /** One more (or less) of the members records on the own device. */
  localChanged(by: 1 | -1) {
    const before = this.meeting.meetingInfo.value.local_recording_num ?? 0;
    const local_recording_num = Math.max(0, before + by);
    this.meeting.changeInfo({ local_recording_num });
    if (before === 0 && local_recording_num === 1 && !this.#noticeShown) this.#openNotice();
    if (before === 1 && local_recording_num === 0) this.closeNotice();
  }

  #openNotice() {
    this.#noticeShown = true;
    this.#noticeOpen.value = true;
  }

  #setCloud(cloud_recording_status: RecordingState) {
    this.meeting.changeInfo({ cloud_recording_status });
  }
}
