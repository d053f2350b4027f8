/*
 * Drives `ViewSwitch` and `useViews` in a real browser, through the buttons of small dashboards
 * made here. The tests cover three things: an unsaved entry outliving its module or being
 * discarded, screens whose loading fails and is tried again, and the scroll position after a
 * change of view. Two flags of the file, `isOn` and `hasLine`, stand for the module switch and the
 * connection. They keep their value from one test to the next, so each test sets those it depends
 * on before rendering.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useUnsaved } from '../dialogs/unsaved';
import { VeltoProvider } from '../theme/VeltoProvider';
import { type ScreenProps, screen } from './screen';
import { useViews } from './useViews';
import { ViewSwitch } from './ViewSwitch';
import { type ViewTable, view } from './viewTable';

/**
 * Read by the registry's `offered` at each drawing. It is a plain variable, so changing it redraws
 * nothing by itself.
 */
let isOn = true;
let hasLine = false;

/**
 * Counts as unsaved while the field holds text; emptying the field ends that without any question.
 */
function Registration() {
  const [typed, setTyped] = useState('');
  useUnsaved(typed !== '');
  return <input aria-label="Name" value={typed} onChange={event => setTyped(event.currentTarget.value)} />;
}
/**
 * One screen for the whole file, so that a test can call its `load` directly before the dashboard
 * opens it.
 */
const early = screen<ScreenProps>(async () => {
  if (!hasLine) throw new Error('Failed to fetch');
  return () => <p>Queue of today</p>;
});
/**
 * Builds a new screen at each call. "billing" and "beds" therefore load separately, and one that
 * has loaded does not spare the other its own failure.
 */
const ward = () =>
  screen<ScreenProps>(async () => {
    if (!hasLine) throw new Error('Failed to fetch');
    return () => <p>Ward 3</p>;
  });
const table: ViewTable = {
  dashboard: view(() => <p>Overview</p>),
  registry: view(Registration, { offered: () => isOn }),
  billing: view(ward()),
  beds: view(ward()),
  appointments: view(early),
};

/**
 * Starts on "registry", while "dashboard" is the home view that a withdrawn entry falls back to.
 * The first button changes nothing but a counter: it makes the dashboard draw again, and so ask
 * `offered` again.
 */
function Dashboard() {
  const views = useViews(table, 'registry');
  const [, redraw] = useState(0);
  return (
    <>
      <button type="button" onClick={() => redraw(count => count + 1)}>
        Hear of it
      </button>
      <button type="button" onClick={() => views.navigate('registry')}>
        Births
      </button>
      <button type="button" onClick={() => views.navigate('billing')}>
        Ward
      </button>
      <button type="button" onClick={() => views.navigate('beds')}>
        Beds
      </button>
      <button type="button" onClick={() => views.navigate('appointments')}>
        Queue
      </button>
      <ViewSwitch user={{ id: 'u1' } as never} views={views} onLogout={() => {}} onUserUpdate={() => {}} />
    </>
  );
}

test('an entry can be finished after its module was switched off, and is not begun anew', async () => {
  await render(<Dashboard />, { wrapper: VeltoProvider });
  const name = page.getByRole('textbox', { name: 'Name' });
  await name.fill('Baby of Grace');
  isOn = false;
  // The module is off now, but the registry is the view already shown and has unsaved text, so it
  // stays.
  await page.getByRole('button', { name: 'Hear of it' }).click();
  await expect.element(name).toHaveValue('Baby of Grace');
  // With the field empty nothing is unsaved, and the next drawing no longer finds a reason to keep
  // the withdrawn view.
  await name.fill('');
  await page.getByRole('button', { name: 'Hear of it' }).click();
  await expect.element(page.getByText('Overview')).toBeVisible();
});

test('what somebody agrees to discard is gone also where they stay in the same view', async () => {
  isOn = true;
  await render(<Dashboard />, { wrapper: VeltoProvider });
  const name = page.getByRole('textbox', { name: 'Name' });
  await name.fill('Baby of Grace');
  const again = page.getByRole('button', { name: 'Births' });
  // Navigates to the view that is already open. The unsaved text brings up the question all the
  // same; "Keep editing" must leave the text alone, and "Discard" must start the form anew though
  // the view's name has not changed.
  await again.click();
  await page.getByRole('button', { name: 'Keep editing' }).click();
  await expect.element(name).toHaveValue('Baby of Grace');
  await again.click();
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect.element(name).toHaveValue('');
});

test('a view that could not be loaded before anybody wanted it is loaded when it is opened', async () => {
  hasLine = false;
  // The failed attempt must not be remembered as the screen's final state, or the click below
  // would show the old error in spite of the line being back.
  await expect(early.load()).rejects.toThrow();
  hasLine = true;
  await render(<Dashboard />, { wrapper: VeltoProvider });
  await page.getByRole('button', { name: 'Queue' }).click();
  await expect.element(page.getByText('Queue of today')).toBeVisible();
});

test('a view that could not be loaded is loaded again in its place, or when it is opened again', async () => {
  hasLine = false;
  await render(<Dashboard />, { wrapper: VeltoProvider });
  const ward = page.getByRole('button', { name: 'Ward' });
  await ward.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to fetch');
  hasLine = true;
  // First way out of a failure: leave for the home view, then open the ward again.
  await page.getByRole('button', { name: 'Go To Dashboard' }).click();
  await expect.element(page.getByText('Overview')).toBeVisible();
  await ward.click();
  await expect.element(page.getByText('Ward 3')).toBeVisible();

  // Second way, without leaving. "beds" has a screen of its own, so the ward loaded above does not
  // help it and it fails afresh.
  hasLine = false;
  await page.getByRole('button', { name: 'Beds' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to fetch');
  hasLine = true;
  await page.getByRole('button', { name: 'Reload' }).click();
  await expect.element(page.getByText('Ward 3')).toBeVisible();
});

test('a view whose file an update has taken away comes back with the whole page at the first "Reload"', async () => {
  const heard: unknown[] = [];
  // Cancels the page reload and notes its kind. Without `preventDefault` the reload would take the
  // running test away with it.
  const hold = (event: Event & { navigationType?: string }) => {
    event.preventDefault();
    heard.push(event.navigationType);
  };
  const { navigation } = window as unknown as { navigation: EventTarget };
  navigation.addEventListener('navigate', hold, { once: true });
  // Stays false to the end: fetching the screen again in its place cannot succeed, which leaves
  // reloading the page. In the "Beds" case above the line was back, and the same button was enough
  // without that.
  hasLine = false;
  // A table of its own, with a ward that no earlier test has loaded.
  const gone: ViewTable = { dashboard: view(() => <p>Overview</p>), billing: view(ward()) };
  function Page() {
    const views = useViews(gone, 'billing');
    return (
      <ViewSwitch user={{ id: 'u1' } as never} views={views} onLogout={() => {}} onUserUpdate={() => {}} />
    );
  }
  await render(<Page />, { wrapper: VeltoProvider });
  await page.getByRole('button', { name: 'Reload' }).click();
  // One entry, of the kind "reload": a single press was enough.
  await expect.poll(() => heard).toEqual(['reload']);
});

test('a dashboard that could not be loaded is loaded again by the way to the dashboard', async () => {
  hasLine = false;
  // The kitchen begins with its day.
  const home: ViewTable = { appointments: view(ward()) };
  // The failed view is itself the home view and the only one in the table. Going home leads to no
  // other view, so the button has to bring about a new attempt at loading.
  function Page() {
    const views = useViews(home, 'appointments');
    return (
      <ViewSwitch user={{ id: 'u1' } as never} views={views} onLogout={() => {}} onUserUpdate={() => {}} />
    );
  }
  await render(<Page />, { wrapper: VeltoProvider });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Failed to fetch');
  hasLine = true;
  await page.getByRole('button', { name: 'Go To Dashboard' }).click();
  await expect.element(page.getByText('Ward 3')).toBeVisible();
});

test('a place begins at its top, however far down somebody was before', async () => {
  // Both views are far taller than the box of 300 pixels around them. Were the second one short,
  // the browser itself would pull the scroll position back and the test would prove nothing.
  const tall = (name: string) => view(() => <p style={{ height: 2000 }}>{name}</p>);
  const places: ViewTable = { dashboard: tall('Long list'), patientDetails: tall('Chart') };
  function Page() {
    const views = useViews(places, 'dashboard');
    return (
      <>
        <button type="button" onClick={() => views.navigate('patientDetails')}>
          Open
        </button>
        <main data-shell-main style={{ height: 300, overflow: 'auto' }}>
          <ViewSwitch
            user={{ id: 'u1' } as never}
            views={views}
            onLogout={() => {}}
            onUserUpdate={() => {}}
          />
        </main>
      </>
    );
  }
  await render(<Page />, { wrapper: VeltoProvider });
  const main = page.getByRole('main').element();
  main.scrollTop = 700;
  await page.getByRole('button', { name: 'Open' }).click();
  await expect.element(page.getByText('Chart')).toBeVisible();
  // Read after the new view is visible, since the position is put back in the course of the change
  // and not by the click itself.
  expect(main.scrollTop).toBe(0);
});
