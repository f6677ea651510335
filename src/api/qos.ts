import { operation } from './operation';
import { UploadQosBodyModel, type UploadQosModel } from './records/qos';
import { post } from './transport';

/** Removes the video fields from a measurement of audio. */
function audioOnly(sample: UploadQosModel | undefined): UploadQosModel {
  const { frame_rate, resolution, ...measured } = sample ?? {};
  return measured;
}

/** Uploads statistics about the quality of the connection. */
export const httpUploadUserQos = operation((body: UploadQosBodyModel) => {
  const { user_qos, ...rest } = UploadQosBodyModel.write(body);
  return post('/psc/v1/createqos', {
    ...rest,
    user_qos: user_qos?.map(({ cpu_usage, ...sample }) => {
      const { memoryInUseByApp, allMemory, ...usage } = cpu_usage ?? {};
      return {
        ...sample,
        audio_input: audioOnly(sample.audio_input),
        audio_output: audioOnly(sample.audio_output),
        cpu_usage: usage,
      };
    }),
  });
});
