import { computed } from '@preact/signals';
import { RecordingState } from '../api/records/meeting';
import type { Meeting } from './Meeting';

/** What of the meeting is recorded, in the cloud or by members on their devices. */
export class Recording {
  readonly cloud = computed(() => {
    const { cloud_recording_status } = this.meeting.meetingInfo.value;
    if (cloud_recording_status === RecordingState.on) return 'recording';
    return cloud_recording_status === RecordingState.paused ? 'pause' : 'unRecord';
  });
  /** The notice that the meeting is recorded, with the choice to leave, is on screen. */
  readonly isNoticeOpen = computed(() => {
    const isLocal = !!this.meeting.meetingInfo.value.local_recording_num;
    const isNews = this.cloud.value === 'recording' && !this.#memory.acceptedCloudRecording.value;
    return isNews || (isLocal && !this.#memory.acceptedLocalRecording.value);
  });

  constructor(private readonly meeting: Meeting) {}

  get #memory() {
    return this.meeting.roomState;
  }

  /** The person goes on with the meeting. */
  closeNotice() {
    this.#memory.acceptedCloudRecording.value ||= this.cloud.value === 'recording';
    this.#memory.acceptedLocalRecording.value = true;
  }

  /** There is no `memid` if the service started the recording itself, or doesn't say who did. */
  cloudStarted(memid?: string) {
    this.#memory.acceptedCloudRecording.value = memid === this.meeting.selfMember.memid;
    this.#setCloud(RecordingState.on);
    if (this.#memory.acceptedCloudRecording.value) this.meeting.tell('本场会议已开启云录制');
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
    this.meeting.tell('云录制已结束');
  }

  /** One more (or less) of the members records on the own device. */
  localChanged(by: 1 | -1) {
    const before = this.meeting.meetingInfo.value.local_recording_num ?? 0;
    this.meeting.changeInfo({ local_recording_num: Math.max(0, before + by) });
  }

  #setCloud(cloud_recording_status: RecordingState) {
    this.meeting.changeInfo({ cloud_recording_status });
  }
}
