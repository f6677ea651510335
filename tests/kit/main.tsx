import { render } from 'preact';
import { navigation } from '../../src/core/navigation';
import { DeviceClass, deviceClass, watchScreen } from '../../src/core/screen';
import { manageFocus } from '../../src/ui/focus/manageFocus';
import { Layers } from '../../src/ui/overlays/Layers';
import '../../src/ui/theme.css';
import { Kit } from './Kit';

// Shows all UI components on one page: run `npx vite` and open /tests/kit/?device=tv&theme=dark
const parameters = new URLSearchParams(location.search);
const device = (parameters.get('device') ?? 'phone') as keyof typeof DeviceClass;
deviceClass.value = DeviceClass[device];
document.documentElement.dataset.theme = parameters.get('theme') ?? 'light';
watchScreen();
/** The pages that the examples open, without transitions. */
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
