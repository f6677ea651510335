import { DEVICE, httpConnectionCreateZC, httpConnectionJoinZC, httpUpdateMediaDevice } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { DeviceType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { atEnd } from '../core/lifetime';
import { LeaveType } from '../media/protocol';
import { notJoined, released } from './closedRoom';
import type { Meeting } from './Meeting';
import { notHere } from './notHere';
import { webSocketManager } from './push/WebSocketManager';
import { loadEarly, reloadAll } from './reload';
import { watchVoices } from './watchVoices';

/**
 * Has the zone server open the media room, joins it, and takes over what it tells. Meanwhile learns who is there. `signal`
 * ends when the person goes elsewhere.
 */
export async function connect(meeting: Meeting, signal: AbortSignal) {
  const { reply, entry, roomClient, selfMember } = meeting;
  const { conf = {}, join_param = {} } = reply;
  const { join_type, zone_url, is_audio_off, is_video_off } = join_param;
  if (join_type !== JoinType.join && join_type !== JoinType.create) return meeting.fail('连接会议参数不正确');

  // The screen goes on before the requests.
  const coming = clock.sleep(0, signal);
  meeting.inbox.run(async () => (await coming) && loadEarly(meeting));
  if (!(await coming)) return;
  const { uuid, accid, conf_type, capacity } = conf;
  const room = { zone_url, conf_type, memid: selfMember.memid, uuid };
  const isCreator = join_type === JoinType.create;
  const open = () =>
    isCreator ? httpConnectionCreateZC({ ...room, accid, capacity }) : httpConnectionJoinZC(room);
  const address = await meeting.way.ask(signal, open);
  if (!address) return;
  if (!address.ok) return notHere(meeting, address.error);

  await roomClient.joinMeetingWithParams(
    {
      displayName: selfMember.username,
      microphoneOn: is_audio_off === 0 && !entry.muteOnJoin,
      cameraOn: is_video_off === 0 && !entry.videoOffOnJoin,
      ifNotJoined: meeting.way.isBetweenRooms ? LeaveType.betweenGroups : undefined,
    },
    {
      roomId: meeting.uuid,
      peerId: selfMember.memid,
      requestType: isCreator ? 'create' : 'join',
      wssUrl: address.value,
      confType: conf_type,
      capacity,
    },
  );
  if (signal.aborted) return;
  follow(meeting);
  meeting.inbox.run(async () => {
    if (signal.aborted || roomClient.engine.connectionState.value === 'disconnected') return;
    if (meeting.isKnown || (await reloadAll(meeting))) await meeting.connected();
  });
}

/** Takes over what the media room tells, until the meeting is left. */
function follow(meeting: Meeting) {
  const { signal, members, selfMember } = meeting;
  const { connectionState, events, own, remote, devices, signalClient } = meeting.roomClient.engine;
  const stops = [
    connectionState.subscribe((state) => {
      if (state !== 'disconnected') return;
      if (meeting.stage.value.name === 'inMeeting') meeting.lost();
      else void notJoined(meeting);
    }),
    remote.activeSpeakers.subscribe((speakers) => members.changeSpeakActivity(speakers)),
    devices.names.subscribe((names) => {
      const device = { ...names, memid: selfMember.memid, device: DEVICE, version: AppConfig.version };
      void httpUpdateMediaDevice(device);
    }),
  ];
  atEnd(signal, () => stops.map((stop) => stop()));
  events.on('released', () => released(meeting), signal);
  events.on('reconnected', () => webSocketManager.renew(), signal);
  watchVoices(meeting);
  own.events.on('lost', (text) => meeting.tell(text, 'fail'), signal);

  /** People on the phone network are announced by the SFU, and later with their names by the push channel. */
  signalClient.events.on(
    'newPhone',
    ({ memid }) => {
      if (!members.getMemberModel(memid))
        members.add([{ memid, username: memid, mem_device_type: DeviceType.phone }]);
    },
    signal,
  );
  signalClient.events.on(
    'phoneStatus',
    ({ memid, status }) => status === 2 && members.remove([memid]),
    signal,
  );
}
