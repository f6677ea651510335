import { DeviceType, type MemberDataModel } from '../api/records/member';
import type { Meeting } from './Meeting';

/**
 * Subscribes to the video of members who call from a phone. The SFU needs a new subscription each time that they turn
 * it on.
 */
export function followPhoneCameras({ members, roomClient }: Meeting, records: readonly MemberDataModel[]) {
  for (const { memid } of records) {
    const member = members.getMemberModel(memid);
    if (member?.mem_device_type !== DeviceType.phoneWithVideo) continue;
    roomClient.cameraViews.setPaused(member.memid, !member.isCameraOpen);
  }
}
