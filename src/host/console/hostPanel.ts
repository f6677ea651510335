import type { HostConsole } from './browser';

let panel: HTMLDialogElement | undefined;

const markup = `
  <form method="dialog" style="display:grid;gap:8px;width:320px;font:13px monospace">
    <input name="name" placeholder="invitePush 或 /EnterMeeting" />
    <textarea name="args" rows="5" placeholder='{"confid": "10000001"}'></textarea>
    <button>发送</button>
    <output style="white-space:pre-wrap;max-height:200px;overflow:auto"></output>
  </form>`;

/** A small form that sends what the host would: a call by its method, or a route by its name. */
export function toggle(host: HostConsole) {
  if (panel) {
    panel.remove();
    panel = undefined;
    return;
  }
  panel = document.createElement('dialog');
  panel.dataset.scope = '';
  panel.innerHTML = markup;
  const form = panel.querySelector('form') as HTMLFormElement;
  const output = panel.querySelector('output') as HTMLOutputElement;
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const { name, args } = Object.fromEntries(new FormData(form)) as Record<string, string>;
    try {
      const given = args ? JSON.parse(args) : undefined;
      const answer = name?.startsWith('/') ? host.open(name, given) : host.call(name ?? '', given);
      output.textContent = JSON.stringify(await answer, null, 1) ?? '没有答复';
    } catch (error) {
      output.textContent = String(error);
    }
  });
  document.body.append(panel);
  panel.show();
}
