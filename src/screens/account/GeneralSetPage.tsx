import { userDefault } from '../../core/UserDefault';
import { setTheme } from '../../platform/theme';
import { TitledPage } from '../../ui/pages/TitledPage';
import { RowSection } from '../../ui/rows/OneRowItem';

const THEMES = [
  { title: '普通模式', dark: false },
  { title: '深色模式', dark: true },
];

/** Sets the theme: the system's, light or dark. */
export default function GeneralSetPage() {
  const followSystem = userDefault.isThemeFollowSystem.value;
  const isDark = userDefault.isDarkTheme.value;
  const switchChange = (on: boolean) =>
    setTheme(on ? { followSystem: true } : { followSystem: false, dark: isDark });
  return (
    <TitledPage title="通用">
      <RowSection
        rows={[{ title: '跟随系统', switchOn: followSystem, switchChange }]}
        note="开启后,将跟随系统打开或关闭深色模式"
      />
      {!followSystem && (
        <RowSection
          title="手动选择"
          rows={THEMES.map(({ title, dark }) => ({
            title,
            checked: dark === isDark,
            onPressed: () => setTheme({ followSystem: false, dark }),
          }))}
        />
      )}
    </TitledPage>
  );
}
