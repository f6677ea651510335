import { render } from 'preact';
import { navigation } from '../../src/core/navigation';
import { DeviceClass, deviceClass, watchScreen } from '../../src/core/screen';
import { manageFocus } from '../../src/ui/focus/manageFocus';
import { Layers } from '../../src/ui/overlays/Layers';
import '../../src/ui/theme.css';
import { Kit } from './Kit';

// Every piece of the kit on one page: `npx vite`, then /tests/kit/?device=tv&theme=dark
const asked = new URLSearchParams(location.search);
const device = (asked.get('device') ?? 'phone') as keyof typeof DeviceClass;
deviceClass.value = DeviceClass[device];
document.documentElement.dataset.theme = asked.get('theme') ?? 'light';
watchScreen();
/** The pages that the kit opens, without the application's own transitions. */
const Panels = () => (
  <>
    {navigation.pages.value.map((page) => {
      const View = page.view.value;
      return View && <View key={page.id} page={page} />;
    })}
  </>
);

render(
  <>
    <Kit />
    <Panels />
    <Layers />
  </>,
  document.getElementById('app') as HTMLElement,
);
manageFocus();
