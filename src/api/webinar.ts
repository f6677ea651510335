import { operation, rawOperation } from './operation';
import { post, put } from './transport';

interface Viewer {
  confid: string;
  memid: string;
}

const VIEWER = { memtype: '2' };

/** Joins a webinar as a viewer. */
export const liveServerMemberIncomings = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/liveservermemberincomings', { confid, memid }),
);

export const liveServerMemberLeaves = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/liveservermemberleaves', { confid, memid }),
);

/** Tells the service that the viewer is still connected. */
export const liveServerMemberHealthCheck = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/livememberhealthcheck', { confid, memid }),
);

export const liveMemberHandUp = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/handsup', { confid, memid, reason: '', ...VIEWER }),
);

export const liveMemberHandDown = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/handsdown', { confid, memid, ...VIEWER }),
);

export const liveMemberHandAllDown = operation((confid: string) =>
  put('/mta/v1/handsdownall', { confid, ...VIEWER }),
);

/** Sends a chat message or an emoji to everyone in a webinar. */
export const sendLiveChatMessage = rawOperation(
  (chat: {
    content: string;
    tomeetingid: string;
    frommemid: string;
    fromusername: string;
    isExpression: boolean;
  }) =>
    post('/mta/v1/livechat', {
      content: chat.content,
      tomeetingid: chat.tomeetingid,
      tomeetingtype: '2',
      frommemid: chat.frommemid,
      type: chat.isExpression ? '3381' : '3380',
      fromusername: chat.fromusername,
    }),
);
