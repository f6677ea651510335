import { DeviceType, type MemberDataModel } from '../api/records/member';
import type { Meeting } from './Meeting';

/** The SFU has to be asked anew for the picture of a phone each time that its camera goes on. */
export function followPhoneCameras({ members, roomClient }: Meeting, records: readonly MemberDataModel[]) {
  for (const { memid } of records) {
    const member = members.getMemberModel(memid);
    if (member?.mem_device_type !== DeviceType.phoneWithVideo) continue;
    roomClient.cameraViews.setPaused(member.memid, !member.isCameraOpen);
  }
}
