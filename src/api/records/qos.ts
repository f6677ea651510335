import { fieldsOf, listOf, number, record, string, type TypeOf, withDefault } from './record';

const measurement = withDefault(string, '-');

/** Statistics of one kind of media in one direction. "-" means not measured. */
export const UploadQosModel = record(
  fieldsOf(measurement, 'avg_loss', 'bitrate', 'jitter', 'latency', 'max_loss', 'frame_rate', 'resolution'),
);
export type UploadQosModel = TypeOf<typeof UploadQosModel>;

export const CpuUsage = record({
  ...fieldsOf(measurement, 'system_max_usage', 'meeting_avg_usage', 'meeting_max_usage', 'meeting_min_usage'),
  ...fieldsOf(number, 'memoryInUseByApp', 'allMemory'),
});
export type CpuUsage = TypeOf<typeof CpuUsage>;

export const UserQos = record({
  ...fieldsOf(UploadQosModel, 'screen_share_input', 'screen_share_output', 'audio_input', 'audio_output'),
  cpu_usage: CpuUsage,
  ...fieldsOf(UploadQosModel, 'video_input', 'video_output'),
  /** Milliseconds since 1970, as a string. */
  update_time: string,
});
export type UserQos = TypeOf<typeof UserQos>;

export const UploadQosBodyModel = record({
  ...fieldsOf(string, 'memid', 'conf_uuid', 'user_device', 'ip_address', 'location', 'userid', 'username'),
  user_qos: listOf(UserQos),
  version: string,
});
export type UploadQosBodyModel = TypeOf<typeof UploadQosBodyModel>;
