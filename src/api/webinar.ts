import { operation, rawOperation } from './operation';
import { post, put } from './transport';

interface Viewer {
  confid: string;
  memid: string;
}

const AUDIENCE = { memtype: '2' };

/** Enters the audience. */
export const liveServerMemberIncomings = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/liveservermemberincomings', { confid, memid }),
);

export const liveServerMemberLeaves = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/liveservermemberleaves', { confid, memid }),
);

/** Keeps a viewer in the audience. */
export const liveServerMemberHealthCheck = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/livememberhealthcheck', { confid, memid }),
);

export const liveMemberHandUp = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/handsup', { confid, memid, reason: '', ...AUDIENCE }),
);

export const liveMemberHandDown = rawOperation(({ confid, memid }: Viewer) =>
  put('/mta/v1/handsdown', { confid, memid, ...AUDIENCE }),
);

export const liveMemberHandAllDown = operation((confid: string) =>
  put('/mta/v1/handsdownall', { confid, ...AUDIENCE }),
);

/** A text for everybody in the webinar, or an expression. */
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
