import { ok } from '../core/result';
import { type Outcome, operation } from './operation';
import { TDetails, TemplateHttpModel, type TemplateModel } from './records/template';
import { allItems } from './reply';
import { get } from './transport';

const ALL_ROWS = { rowcount: '5000' };

const fetchTemplates = operation(
  (userid: string) => get('/sso/v1/rule', { filter: JSON.stringify({ and: [{ userid }] }), ...ALL_ROWS }),
  { read: allItems(TemplateHttpModel) },
);

const fetchGroups = operation(
  (templates: TemplateHttpModel[]) =>
    get('/sso/v1/ruledetails', {
      filter: JSON.stringify({ or: templates.map(({ id }) => ({ ruleid: String(id) })) }),
      ...ALL_ROWS,
    }),
  { read: allItems(TDetails) },
);

/** Loads the user's templates for breakout groups. */
export async function getAllTemplate(userid: string): Promise<Outcome<TemplateModel[]>> {
  const templates = await fetchTemplates(userid);
  if (!templates.ok) return templates;
  if (!templates.value.length) return ok([]);
  const groups = await fetchGroups(templates.value);
  if (!groups.ok) return groups;
  return ok(
    templates.value.map(({ id, rulename }) => ({
      tid: String(id),
      tname: rulename,
      seq: '0',
      isallowfreejoingroup: '0',
      groupinfo: groups.value
        .filter(({ ruleid }) => ruleid === id)
        .map((group) => ({
          tid: String(id),
          gid: String(group.id),
          gindex: String(group.groupsort),
          gname: group.groupname,
        })),
    })),
  );
}
