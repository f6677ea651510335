import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { GroupAction, GroupMode } from '../src/api/records/meeting';
import { useApp } from './support/app';
import { closed, control, fill, inRoom, join, keys, onPage, open, pages, press, top } from './support/steps';

const app = useApp();

test('a host creates groups, accepts an invitation, sends a broadcast and ends the groups', async () => {
  const [host, li] = await Promise.all([app.enter(1), app.enter(2, { device: 'tv' })]);
  await press(host, '更多');
  await press(host, '创建分组');
  await press(host, '增加');
  await press(host, '创建');
  await onPage(host, '/MeetingGroup');
  await press(host, '开始讨论');
  await press(host, '开始');
  await top(host).getByText('李四(未加入)').waitFor();
  await top(host)
    .getByText(/^已进行 \d\d分\d\d秒$/)
    .waitFor();

  await li.getByText('分组讨论已开始').waitFor();
  await keys(li, 'ArrowUp', 'ArrowUp', 'ArrowRight', 'Enter');
  await inRoom(li, '讨论组1');
  await expect.poll(() => top(host).getByText('未加入').count()).toBe(0);
  await open(li, '/MeetingGroup');
  await press(li, '邀请主持人加入');

  await press(host, '全体广播');
  await fill(host, '请输入广播内容', '还有五分钟');
  await press(host, '发送');
  await li.getByRole('status').getByText('主持人发送了一条广播').waitFor();
  await onPage(host, '/MeetingGroup');
  await press(host, '返回');
  await press(host, '加入');
  await inRoom(host, '讨论组1');
  await control(host, '分组讨论').waitFor();
  await press(li, '返回');
  await li.getByText('还有五分钟').waitFor();
  await open(li, '/MeetingGroup');

  await open(host, '/MeetingGroup');
  await press(host, '结束讨论');
  const noticed = li.getByRole('status').getByText('主持人已结束了分组讨论').waitFor();
  await Promise.all([noticed, press(host, '结束')]);
  await press(host, '离开');
  await inRoom(host);
  await press(li, '返回');
  await press(li, '返回');
  await inRoom(li);
  await expect.poll(() => li.getByText('还有五分钟').count()).toBe(0);
});

test('a member chooses a group and is moved during an outage, and a former host loses the open dialogs', async () => {
  const zhang = await Person.signIn(app, 1);
  await zhang.join('10000001');
  const li = await app.enter(2);
  const { memid } = await zhang.member('李四');
  const create = () =>
    zhang.groups('POST set', { state: GroupAction.create, mode: GroupMode.free, group_num: 2 });
  await create();
  await onPage(li, '/JoinSelectGroup');
  for (const { uuid } of (await zhang.meeting()).group.group_list_info) {
    const path = `/cc/v1/conferences/group/info/${zhang.uuid}/del`;
    await zhang.call(`DELETE ${path}`, { operator: zhang.memid, group_uuid: uuid });
  }
  await closed(li, '/JoinSelectGroup');
  await create();
  await press(li, '讨论组2');
  await press(li, '确定');
  await li.getByText('操作成功').waitFor();
  await zhang.groups('POST set', { state: GroupAction.start });
  await press(li, '加入');
  await inRoom(li, '讨论组2');

  const [to, form] = (await zhang.meeting()).group.group_list_info.map(({ uuid }: { uuid: string }) => uuid);
  await app.dev('network', { utel: '13800000002', seconds: 1 });
  await zhang.groups('PUT member', { mems: [memid], form, to });
  await li.getByText('主持人已将您移至其他讨论组').waitFor();
  await press(li, '加入');
  await inRoom(li, '讨论组1');

  await zhang.act('PUT host', { mem: { memid } });
  await press(li, '离开');
  await press(li, '离开讨论组');
  await inRoom(li);
  await open(li, '/MeetingGroup');
  await press(li, '结束讨论');
  await open(li, '/CreateRadio');
  await zhang.act('PUT grab-host');
  await expect.poll(() => li.getByRole('alertdialog').count()).toBe(0);
  await expect.poll(async () => (await pages(li)).pop()).toBe('/MeetingGroup');
});

test('returns to the main meeting if joining a group fails, and retries a join that the SFU rejects', async () => {
  const zhang = await Person.signIn(app, 1);
  await zhang.join('10000002');
  const li = await app.signIn(2);
  await join(li, '10000002');
  await fill(li, '1-10位数字', '123456');
  await press(li, '确认');
  await inRoom(li, '1000-0002');
  await zhang.groups('POST set', {
    state: GroupAction.createAndStart,
    mode: GroupMode.automatic,
    group_num: 1,
  });

  await app.dev('reply', { path: '/zc/v1/join-conference', body: { result: 500, msg: '系统繁忙' } });
  await press(li, '加入');
  await li.getByText('系统繁忙').waitFor();
  await inRoom(li, '1000-0002');

  await app.dev('sfu', { method: 'join' });
  await press(li, '加入');
  await inRoom(li, '讨论组1');
});

test('shows a group template without a name', async () => {
  const page = await app.signIn(1);
  await app.dev('reply', { path: '/sso/v1/rule', body: { result: 0, data: [{ id: 1 }] } });
  await open(page, '/SelectMeetingGroup');
  await control(page, '未命名模版 - 0个讨论组').waitFor();
});
