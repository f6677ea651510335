/*
 * Lets the user pick one saved group template or none, and returns the choice when the page is
 * left rather than when a row is pressed. The selection starts from the page's argument, and once
 * the templates are loaded it is replaced by the matching fresh record. Rows write to the
 * selection signal, and both ways back read it at the moment of leaving.
 */
import { useSignal } from '@preact/signals';
import { Info } from 'lucide';
import { useEffect } from 'preact/hooks';
import type { TemplateModel } from '../../../api/records/template';
import { getAllTemplate } from '../../../api/templates';
import { unlessAborted } from '../../../core/abortSignals';
import type { Page } from '../../../core/navigation';
import { userDefault } from '../../../core/UserDefault';
import { showAlert } from '../../../ui/overlays/alerts';
import { showBusyIfSlow } from '../../../ui/overlays/busy';
import { TitledPage } from '../../../ui/pages/TitledPage';
import { RowSection } from '../../../ui/rows/OneRowItem';
import { MyOnlyIconButton } from '../../../ui/small/buttons';

const DESKTOP_FEATURES = {
  title: '更多编辑功能',
  content: '请去桌面客户端体验完整的分组模版功能',
  confirm: '知道了',
};

/** Chooses one of the user's group templates, or none. Leaving the page returns the selected one. */
export default function SelectMeetingGroupPage({ page }: { page: Page<'/SelectMeetingGroup'> }) {
  const selectTemplate = useSignal(page.args);
  const templateList = useSignal<readonly TemplateModel[]>([]);
  useEffect(() => {
    const load = async () => {
      const request = getAllTemplate(userDefault.userid.value ?? '');
      // Not awaited, so the busy display runs beside the request and doesn't delay the handling of
      // the reply.
      void showBusyIfSlow(request);
      const reply = await unlessAborted(page.signal, request);
      // Covers a page that was closed meanwhile and a failed request. After a failure the list
      // stays empty and the template passed in stays selected.
      if (!reply?.ok) return;
      templateList.value = reply.value;
      // the template may have been changed or deleted
      selectTemplate.value = reply.value.find(({ tid }) => tid === selectTemplate.value?.tid);
    };
    void load();
  }, [page, selectTemplate, templateList]);
  // Used by the title's back button and by `page.onBack`, so the selection is returned whichever
  // way the user leaves.
  const gotoBack = () => {
    page.close(selectTemplate.value);
    return true;
  };
  page.onBack = gotoBack;

  // Called without a template for the row '无': its `tid` is undefined, which equals the `tid` of a
  // missing selection, so this row is checked when nothing is selected. The same happens when the
  // loaded list no longer has the selected template.
  const row = (title: string, template?: TemplateModel) => ({
    title,
    key: template?.tid,
    checked: selectTemplate.value?.tid === template?.tid,
    onPressed: () => {
      selectTemplate.value = template;
    },
  });
  // A template without a name or group information reads '未命名模版 - 0个讨论组'.
  const rows = templateList.value.map((template) =>
    row(`${template.tname || '未命名模版'} - ${template.groupinfo?.length ?? 0}个讨论组`, template),
  );
  return (
    <TitledPage
      title="选择模板"
      back={gotoBack}
      right={
        <MyOnlyIconButton
          icon={Info}
          label="更多编辑功能"
          onClick={() => showAlert(DESKTOP_FEATURES, page.signal)}
        />
      }
    >
      <RowSection title="不启用分组" rows={[row('无')]} />
      {rows.length > 0 && <RowSection title="已有模版" rows={rows} />}
    </TitledPage>
  );
}
