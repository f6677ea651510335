import { expect, test, vi } from 'vitest';
import { watchScreen } from './screen';

test('reduces font sizes if the web view enlarges all fonts', () => {
  const computedStyle = vi
    .spyOn(window, 'getComputedStyle')
    .mockReturnValue({ fontSize: '125px' } as CSSStyleDeclaration);
  watchScreen();
  computedStyle.mockRestore();
  expect(document.documentElement.style.getPropertyValue('--font')).toBe('0.8');
});
