import { all, listOf, number, orElse, record, type TypeOf, text } from './record';

const measurement = orElse(text, '-');

/** Statistics of one kind of media in one direction. "-" means not measured. */
export const UploadQosModel = record(
  all(measurement, 'avg_loss', 'bitrate', 'jitter', 'latency', 'max_loss', 'frame_rate', 'resolution'),
);
export type UploadQosModel = TypeOf<typeof UploadQosModel>;

export const CpuUsage = record({
  ...all(measurement, 'system_max_usage', 'meeting_avg_usage', 'meeting_max_usage', 'meeting_min_usage'),
  ...all(number, 'memoryInUseByApp', 'allMemory'),
});
export type CpuUsage = TypeOf<typeof CpuUsage>;

export const UserQos = record({
  ...all(UploadQosModel, 'screen_share_input', 'screen_share_output', 'audio_input', 'audio_output'),
  cpu_usage: CpuUsage,
  ...all(UploadQosModel, 'video_input', 'video_output'),
  /** Milliseconds since 1970, as a string. */
  update_time: text,
});
export type UserQos = TypeOf<typeof UserQos>;

export const UploadQosBodyModel = record({
  ...all(text, 'memid', 'conf_uuid', 'user_device', 'ip_address', 'location', 'userid', 'username'),
  user_qos: listOf(UserQos),
  version: text,
});
export type UploadQosBodyModel = TypeOf<typeof UploadQosBodyModel>;
