import { expect, test, vi } from 'vitest';
import { watchScreen } from './screen';

test('a web view that enlarges all fonts gets smaller ones', () => {
  const look = vi
    .spyOn(window, 'getComputedStyle')
    .mockReturnValue({ fontSize: '125px' } as CSSStyleDeclaration);
  watchScreen();
  look.mockRestore();
  expect(document.documentElement.style.getPropertyValue('--font')).toBe('0.8');
});
