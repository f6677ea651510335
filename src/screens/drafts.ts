import type { Signal } from '@preact/signals';
import type { Page } from '../core/navigation';
import { session } from '../core/session';
import { userDefault } from '../core/UserDefault';
import { showNotice } from '../ui/overlays/notice';

interface Draft<T> {
  /** Returns the current content, because a pasted image may still be converted after the form was closed. */
  read?: () => T;
}

const drafts = new Map<string, Draft<never>>();

/**
 * What the user has entered in a form but not saved, for example because the sign-in has expired. Other users get drafts of
 * their own. All drafts are lost when the application closes.
 */
export function draftOf<T>(form: string): Draft<T> {
  const key = `${userDefault.userid.value} ${form}`;
  const draft: Draft<T> = drafts.get(key) ?? {};
  drafts.set(key, draft as Draft<never>);
  return draft;
}

/**
 * Keeps the fields that the user has changed in a form if the sign-in expires while `page` is open, and restores them when
 * the form opens again. Don't pass passwords.
 */
export function keepChanges(page: Pick<Page, 'signal'>, form: string, fields: readonly Signal<unknown>[]) {
  const draft = draftOf<(readonly [value: unknown] | undefined)[]>(form);
  const changes = draft.read?.() ?? [];
  const initial = fields.map(({ value }) => JSON.stringify(value));
  draft.read = undefined;
  const keep = () => {
    draft.read = () =>
      fields.map(({ value }, at) => (JSON.stringify(value) === initial[at] ? undefined : [value]));
  };
  session.signal.addEventListener('abort', keep, { signal: page.signal });
  for (const [at, change] of changes.entries()) if (change) fields[at]!.value = change[0];
  if (changes.some(Boolean)) void showNotice('已恢复您未保存的内容');
}
