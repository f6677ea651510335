import { render } from 'preact';
import { useState } from 'preact/hooks';
import type { Permission, PermissionAnswer } from '../host/protocol';
import type { HostConsole } from './hostConsole';

const permissions: [Permission, string][] = [
  ['storage', '存储'],
  ['contacts', '通讯录'],
  ['calendar', '日历'],
];
const answers: [PermissionAnswer, string][] = [
  ['granted', '允许'],
  ['denied', '拒绝'],
  ['permanentlyDenied', '不再询问'],
];

/** Calls the method in the form, or opens the route if the name begins with "/". Returns the result as text. */
async function send(host: HostConsole, form: HTMLFormElement): Promise<string> {
  const { name = '', args } = Object.fromEntries(new FormData(form)) as Record<string, string>;
  try {
    const given = args ? JSON.parse(args) : undefined;
    const answer = await (name.startsWith('/') ? host.open(name, given) : host.call(name, given));
    return JSON.stringify(answer, null, 1) ?? '没有答复';
  } catch (error) {
    return String(error);
  }
}

function HostPanel({ host }: { host: HostConsole }) {
  const [answer, setAnswer] = useState('');
  const submit = async (event: SubmitEvent) => {
    event.preventDefault();
    setAnswer(await send(host, event.target as HTMLFormElement));
  };
  return (
    <dialog
      ref={(dialog) => dialog?.show()}
      data-scope=""
      style="width:340px;max-height:90vh;overflow:auto;font:13px monospace"
    >
      <form style="display:grid;gap:8px" onSubmit={submit}>
        <input name="name" placeholder="invitePush 或 /EnterMeeting" />
        <textarea name="args" rows={5} placeholder='{"confid": "10000001"}' />
        <button type="submit">发送</button>
        <output style="white-space:pre-wrap">{answer}</output>
      </form>
      {permissions.map(([permission, title]) => (
        <label key={permission}>
          {`${title}权限 `}
          <select
            onChange={({ currentTarget }) => {
              host.permissions[permission] = currentTarget.value as PermissionAnswer;
            }}
          >
            {answers.map(([value, text]) => (
              <option key={value} value={value} selected={host.permissions[permission] === value}>
                {text}
              </option>
            ))}
          </select>
          <br />
        </label>
      ))}
      <p>{host.calendar.length ? '日历' : '日历里没有日程'}</p>
      {host.calendar.map(({ calendarid, startDate, theme, confid }) => (
        <div key={calendarid}>{`${startDate} ${theme} ${confid}`}</div>
      ))}
    </dialog>
  );
}

let container: HTMLElement | undefined;

/** Opens or closes the panel of the host console. */
export function toggle(host: HostConsole) {
  if (container) {
    render(null, container);
    container.remove();
    container = undefined;
  } else {
    container = document.body.appendChild(document.createElement('div'));
    render(<HostPanel host={host} />, container);
  }
}
