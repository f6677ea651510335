import { operation } from './operation';
import { UploadQosBodyModel, type UploadQosModel } from './records/qos';
import { post } from './transport';

/** Sound has neither frames nor a resolution. */
function sound(sample: UploadQosModel | undefined): UploadQosModel {
  const { frame_rate, resolution, ...measured } = sample ?? {};
  return measured;
}

/** Uploads how well the meeting runs here. */
export const httpUploadUserQos = operation((body: UploadQosBodyModel) => {
  const { user_qos, ...rest } = UploadQosBodyModel.write(body);
  return post('/psc/v1/createqos', {
    ...rest,
    user_qos: user_qos?.map(({ cpu_usage, ...sample }) => {
      const { memoryInUseByApp, allMemory, ...usage } = cpu_usage ?? {};
      return {
        ...sample,
        audio_input: sound(sample.audio_input),
        audio_output: sound(sample.audio_output),
        cpu_usage: usage,
      };
    }),
  });
});
