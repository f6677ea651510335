import type { RecordFileModel } from '../../src/api/records/history';
import { authenticate } from '../identity';
import type { MeetingServer } from '../MeetingServer';
import { dateTime, hasTakenPart } from '../rooms';
import { route } from '../router';
import type { Meeting, User } from '../Store';

const RECORDING_SECONDS = 30;

/** The files of a recording. The service records nothing, so all recordings are the same. */
const sampleFiles = {
  'video.mp4': {
    type: 'video/mp4',
    make: async () => (await import('../samples/video')).makeVideo(RECORDING_SECONDS),
  },
  'audio.mp3': {
    type: 'audio/mpeg',
    make: async () => (await import('../samples/audio')).makeMp3(RECORDING_SECONDS),
  },
  'audio.wav': {
    type: 'audio/wav',
    make: async () => (await import('../samples/audio')).makeWav(RECORDING_SECONDS),
  },
};
type FileName = keyof typeof sampleFiles;

const createdFiles = new Map<FileName, Promise<Uint8Array>>();

function sampleFile(name: FileName): Promise<Uint8Array> {
  const file = createdFiles.get(name) ?? sampleFiles[name].make();
  createdFiles.set(name, file);
  return file;
}

export const recordFiles = ({ uuid, confid, theme, start_time }: Meeting): Required<RecordFileModel>[] =>
  Object.keys(sampleFiles).map((name) => ({
    confid,
    theme,
    recordbtime: dateTime(start_time),
    filetype: name.split('.')[1]!,
    filepath: `/records/${uuid}/${name}`,
  }));

/** Returns the requested range of a file, or the whole file. */
function partOf(file: Uint8Array, type: string, range: string | undefined): Response {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? [];
  const headers = { 'content-type': type, 'accept-ranges': 'bytes' };
  if (from === undefined) return new Response(Buffer.from(file), { headers });
  const last = Math.min(to ? Number(to) : file.length, file.length - 1);
  const status = Number(from) > last ? 416 : 206;
  return new Response(status === 206 ? Buffer.from(file.subarray(Number(from), last + 1)) : null, {
    status,
    headers: {
      ...headers,
      'content-range': `bytes ${status === 206 ? `${from}-${last}` : '*'}/${file.length}`,
    },
  });
}

/** Returns the user of a request for a media file. Such requests have the token in a cookie. */
export function viewerOf(server: MeetingServer, cookies = ''): User | undefined {
  try {
    return authenticate(server, /(?:^|;\s*)sessionid=([^;]+)/.exec(cookies)?.[1]).user;
  } catch {
    return undefined;
  }
}

export const recordingRoutes = [
  route(
    'GET /stm/v1/records/:uuid/:file',
    {},
    async ({ server, params, header }) => {
      const user = viewerOf(server, header('cookie'));
      if (!user) return new Response(null, { status: 401 });
      const meeting = server.store.past.find(({ uuid }) => uuid === params.uuid);
      const name = params.file as FileName;
      const mayWatch = meeting?.recorded && hasTakenPart(meeting, user) && Object.hasOwn(sampleFiles, name);
      if (!mayWatch) return new Response(null, { status: 404 });
      return partOf(await sampleFile(name), sampleFiles[name].type, header('range'));
    },
    { isPublic: true },
  ),
];
