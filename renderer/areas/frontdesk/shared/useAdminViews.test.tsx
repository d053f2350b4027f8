import { type ComponentType, Suspense } from 'react';
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { screen } from '#ui/shell/screen';
import { useAdminViews } from './useAdminViews';

test('the former view stays until the next one has its code; one that was open before is there at once', async () => {
  let arrive: (view: ComponentType) => void = () => undefined;
  const code = new Promise<ComponentType>(resolve => {
    arrive = resolve;
  });
  const Appointments = screen(() => code);
  let go: (view: string) => void = () => undefined;
  function Page() {
    const { view, navigate } = useAdminViews();
    go = navigate;
    return <Suspense fallback="blank">{view === 'appointments' ? <Appointments /> : 'Overview'}</Suspense>;
  }
  const { container } = await render(<Page />);

  flushSync(() => go('appointments'));
  expect(container.textContent).toBe('Overview');
  arrive(() => 'Bookings');
  await expect.poll(() => container.textContent).toBe('Bookings');

  flushSync(() => go('dashboard'));
  expect(container.textContent).toBe('Overview');
  flushSync(() => go('appointments'));
  expect(container.textContent).toBe('Bookings');
});
