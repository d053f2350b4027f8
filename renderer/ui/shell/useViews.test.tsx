/*
 * Holds back a view's code by hand to check both ways in which `useViews` changes the view. A
 * first visit goes through a transition that waits for the code; a later visit is drawn in the
 * same turn.
 */
import { type ComponentType, Suspense } from 'react';
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { screen } from './screen';
import { useViews } from './useViews';
import type { Navigate } from './views';

/**
 * It stands outside `Page` because a new table on each draw would also make a new `navigate`.
 */
const table = {};

test('the former view stays until the next one has its code; one that was open before is there at once', async () => {
  let arrive: (view: ComponentType) => void = () => undefined;
  const code = new Promise<ComponentType>(resolve => {
    arrive = resolve;
  });
  const Appointments = screen(() => code);
  let go: Navigate = () => undefined;
  function Page() {
    const { navigation, navigate } = useViews(table);
    go = navigate;
    return (
      <Suspense fallback="blank">
        {navigation.view === 'appointments' ? <Appointments /> : 'Overview'}
      </Suspense>
    );
  }
  const { container } = await render(<Page />);

  flushSync(() => go('appointments'));
  expect(container.textContent).toBe('Overview');
  arrive(() => 'Bookings');
  await expect.poll(() => container.textContent).toBe('Bookings');

  // Both views have been on screen by now, so `navigate` sets its state without a transition and
  // `flushSync` draws it before returning.
  flushSync(() => go('dashboard'));
  expect(container.textContent).toBe('Overview');
  flushSync(() => go('appointments'));
  expect(container.textContent).toBe('Bookings');
});
