import { computed } from '@preact/signals';
import { RecordingState } from '../api/records/meeting';
import type { Meeting } from './Meeting';

/** Recordings of the meeting, in the cloud and on members' devices. */
export class Recording {
  readonly cloud = computed(() => {
    const { cloud_recording_status } = this.meeting.meetingInfo.value;
    if (cloud_recording_status === RecordingState.on) return 'recording';
    return cloud_recording_status === RecordingState.paused ? 'pause' : 'unRecord';
  });
  /** Whether to show the notice that the meeting is recorded. The user accepts that or leaves. */
  readonly isNoticeOpen = computed(() => {
    const isLocal = !!this.meeting.meetingInfo.value.local_recording_num;
    const { acceptedCloudRecording, acceptedLocalRecording } = this.meeting.roomState;
    const isCloud = this.cloud.value === 'recording';
    return (isCloud && !acceptedCloudRecording.value) || (isLocal && !acceptedLocalRecording.value);
  });

  constructor(private readonly meeting: Meeting) {}

  /** The user accepts the recordings and stays. */
  closeNotice() {
    const { acceptedCloudRecording, acceptedLocalRecording } = this.meeting.roomState;
    acceptedCloudRecording.value ||= this.cloud.value === 'recording';
    acceptedLocalRecording.value = true;
  }

  /** There is no `memid` if the service started the recording itself, or doesn't say who did. */
  cloudStarted(memid?: string) {
    const isOwn = memid === this.meeting.selfMember.memid;
    this.meeting.roomState.acceptedCloudRecording.value = isOwn;
    this.#setCloud(RecordingState.on);
    if (isOwn) this.meeting.tell('本场会议已开启云录制');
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

  /** The number of members who record on their device has changed. */
  localChanged(by: 1 | -1) {
    const before = this.meeting.meetingInfo.value.local_recording_num ?? 0;
    this.meeting.changeInfo({ local_recording_num: Math.max(0, before + by) });
  }

  #setCloud(cloud_recording_status: RecordingState) {
    this.meeting.changeInfo({ cloud_recording_status });
  }
}
