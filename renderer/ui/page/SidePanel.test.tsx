/*
 * Checks SidePanel, WithSidePanel and useSidePanel together in a browser, since much of what they
 * promise is focus, scrolling and measured height. The first tests go through a small list of
 * patients, where opening, closing and searching meet a note that may be unsaved. A later one
 * holds saves back and ends them after another record is open. The rest draw the panel directly
 * and compare positions or visibility before and after a rerender.
 */
import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Below } from '../data/Below';
import { InTurn } from '../data/InTurn';
import { useAction } from '../data/useAction';
import { useDraft } from '../dialogs/useDraft';
import { Skeleton } from '../feedback/Skeleton';
import { VeltoProvider } from '../theme/VeltoProvider';
import { SidePanel, useSidePanel, WithSidePanel } from './SidePanel';

/**
 * The label carries the name, so a test can tell whose note is on the screen and not just that
 * there is one.
 */
function Note({ of }: { of: string }) {
  const draft = useDraft({ first: { note: '' }, save: async () => {} });
  return <TextInput label={`Note on ${of}`} {...draft.field('note')} />;
}

const NAMES = ['Mary Kila', 'Paul Tau'];
/**
 * The rows are plain strings, so each name serves as its own key.
 */
const itself = (name: string) => name;

/**
 * The search narrows the rows and also goes to useSidePanel, which needs both: the rows to see
 * that the open record has left the list, the search to see that narrowing was the cause.
 */
function Patients() {
  const [search, setSearch] = useState('');
  const rows = NAMES.filter(name => name.includes(search));
  const panel = useSidePanel({ rows, search }, itself);
  return (
    <WithSidePanel
      panel={
        panel.open && (
          <SidePanel key={panel.open} title={panel.open} onClose={panel.close}>
            <Note of={panel.open} />
          </SidePanel>
        )
      }
    >
      <TextInput label="Search" value={search} onChange={event => setSearch(event.currentTarget.value)} />
      {rows.map(name => (
        <Button key={name} onClick={() => panel.show(name)}>
          Open {name}
        </Button>
      ))}
    </WithSidePanel>
  );
}

/**
 * A locator looks the button up at each use, so it still finds it after the list is drawn anew.
 */
const open = (name: string) => page.getByRole('button', { name: `Open ${name}` });

test('the list stays in use, and what was typed for one patient never reaches the next', async () => {
  await render(
    <VeltoProvider>
      <Patients />
    </VeltoProvider>,
  );
  await open('Mary Kila').click();
  await page.getByLabelText('Note on Mary Kila').fill('Allergic to latex');
  await open('Paul Tau').click();
  // The unsaved note makes the second press ask first. Keeping on leaves the open record as it
  // was, so the note must still hold its text.
  await page.getByRole('button', { name: 'Keep editing' }).click();
  await expect.element(page.getByLabelText('Note on Mary Kila')).toHaveValue('Allergic to latex');
  await open('Paul Tau').click();
  await page.getByRole('button', { name: 'Discard' }).click();
  // The key is the name, so Paul Tau gets a new Note with a draft that begins empty.
  await expect.element(page.getByLabelText('Note on Paul Tau')).toHaveValue('');
});

test('Escape closes it and gives the keyboard back to the row', async () => {
  await render(
    <VeltoProvider>
      <Patients />
    </VeltoProvider>,
  );
  // SidePanel remembers what has the focus when it is first drawn, and this row is what it must
  // give it back to.
  open('Paul Tau').element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('complementary', { name: 'Paul Tau' })).toHaveFocus();
  // Two tabs lead from the panel over its close button into the note, so Escape is pressed inside
  // a field and has to bubble up to the panel.
  await userEvent.keyboard('{Tab}{Tab}{Escape}');
  await expect.element(page.getByRole('complementary')).not.toBeInTheDocument();
  await expect.element(open('Paul Tau')).toHaveFocus();
});

test('who is searched for is never shown beside the record of somebody else', async () => {
  await render(
    <VeltoProvider>
      <Patients />
    </VeltoProvider>,
  );
  const panel = page.getByRole('complementary');
  const search = page.getByLabelText('Search');
  await open('Mary Kila').click();
  // Mary Kila still matches, so a changed search alone is no reason to close.
  await search.fill('Mary');
  await expect.element(panel).toBeVisible();
  // What was typed stays in sight until it is saved or given up.
  await page.getByLabelText('Note on Mary Kila').fill('Latex');
  // Now she is left out of the rows, but the unsaved note holds the panel open.
  await search.fill('Paul');
  await expect.element(panel).toBeVisible();
  await page.getByLabelText('Note on Mary Kila').fill('');
  // Emptying the note draws just the Note anew, and useSidePanel checks when the list around it is
  // drawn. This second search brings that about, and it leaves Mary Kila out as well.
  await search.fill('Pa');
  await expect.element(panel).not.toBeInTheDocument();
});

test('a save that ends once another record is open closes and replaces nothing', async () => {
  // Each save waits here until the test calls its function, so the test decides when it ends.
  const saves: (() => void)[] = [];
  function Step({ panel, name }: { panel: ReturnType<typeof useSidePanel<string>>; name: string }) {
    const options = { done: false as const };
    const close = useAction(() => new Promise<void>(done => saves.push(done)), {
      ...options,
      onDone: panel.close,
    });
    const change = useAction(() => new Promise<void>(done => saves.push(done)), {
      ...options,
      onDone: () => panel.renew(name),
    });
    return (
      <>
        <Button onClick={() => close.run()}>Finish</Button>
        <Button onClick={() => change.run()}>Change</Button>
      </>
    );
  }
  function Records() {
    // Without a list there is no search to follow, so nothing but close and show can change what
    // is open.
    const panel = useSidePanel<string>(undefined, itself);
    return (
      <>
        {NAMES.map(name => (
          <Button key={name} onClick={() => panel.show(name)}>
            Open {name}
          </Button>
        ))}
        {panel.open && (
          <SidePanel key={panel.open} title={panel.open} onClose={panel.close}>
            <Step panel={panel} name={panel.open} />
          </SidePanel>
        )}
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Records />
    </VeltoProvider>,
  );
  await open('Mary Kila').click();
  // Both saves begin while Mary Kila is open, so their onDone holds the close and the name that
  // belong to her.
  await page.getByRole('button', { name: 'Finish' }).click();
  await page.getByRole('button', { name: 'Change' }).click();
  await open('Paul Tau').click();
  await expect.element(page.getByRole('complementary', { name: 'Paul Tau' })).toBeVisible();
  // Both end with Paul Tau open. useSidePanel compares the record each was drawn for with the one
  // open now, finds another key, and leaves it alone.
  for (const save of saves) save();
  // The counterpart: a save begun from the open record does close it, but not before it ends,
  // which is why the panel is still looked for once more.
  await page.getByRole('button', { name: 'Finish' }).click();
  await expect.element(page.getByRole('complementary', { name: 'Paul Tau' })).toBeVisible();
  saves.at(-1)!();
  await expect.element(page.getByRole('complementary')).not.toBeInTheDocument();
});

// The page is 300px high and the filters grow from 45px to 90px, which would push the row down by
// 45px. With the 400px list the page can scroll that away; with the 60px list everything fits, so
// the list must first be given room to scroll.
test.each([
  ['long', 400],
  ['short', 60],
])('the row of a %s list that opens a record stays under the pointer', async (_, height) => {
  const view = (opened?: string) => (
    <VeltoProvider>
      <main data-shell-main style={{ height: 300, overflow: 'auto' }}>
        <WithSidePanel
          panel={
            opened && (
              <SidePanel title={opened} onClose={() => {}}>
                Age 40
              </SidePanel>
            )
          }
        >
          <p style={{ height: opened ? 90 : 45 }}>Filters</p>
          <ul style={{ minHeight: height }}>
            {NAMES.map(name => (
              <li key={name}>{name}</li>
            ))}
          </ul>
        </WithSidePanel>
      </main>
    </VeltoProvider>
  );
  const { rerender } = await render(view());
  // Exact, or the panel's title "Paul Tau patient" would match as well.
  const row = page.getByText('Paul Tau', { exact: true });
  const top = () => Math.round(row.element().getBoundingClientRect().top);
  // The row to hold in place is found by :hover, so the pointer has to rest on it before the panel
  // opens.
  await row.hover();
  const before = top();
  await rerender(view('Paul Tau patient'));
  await expect.element(page.getByText('Age 40')).toBeVisible();
  expect(top()).toBe(before);
});

test('on the first day the buttons at the foot come with the record, and never move while it loads', async () => {
  const view = (isHere: boolean) => (
    <VeltoProvider>
      {/* No panel was open in this view before. */}
      <i className="sh-entry" aria-current="page" data-view="stock" />
      <SidePanel title="Stock card" onClose={() => {}} foot={<Button>Receive</Button>}>
        <InTurn ready={isHere} placeholder={<Skeleton height={20} />}>
          {() => <p style={{ height: 200 }}>Bread</p>}
        </InTurn>
      </SidePanel>
    </VeltoProvider>
  );
  const { rerender } = await render(view(false));
  // Sought by its text, because a search by role passes over what is hidden, and the button is in
  // the document from the start.
  const receive = page.getByText('Receive');
  await expect.element(receive).not.toBeVisible();
  await rerender(view(true));
  await expect.element(receive).toBeVisible();
});

test('a warning that comes late does not push the buttons at the foot away', async () => {
  const warned = 'Pregnant, 41 weeks';
  const view = (warning?: string) => (
    <VeltoProvider>
      <SidePanel title="Request" onClose={() => {}} foot={<Button>Collect Sample</Button>}>
        <p style={{ height: warning && 60 }}>{warning}</p>
        <Below of={[{ data: warning, error: undefined, waiting: false }]}>Full blood count</Below>
      </SidePanel>
    </VeltoProvider>
  );
  // There is no key, so one panel element serves both requests and keeps the room it measured for
  // the first.
  const { container, rerender } = await render(view(warned));
  const panel = container.querySelector<HTMLElement>('.ui-panel')!;
  // Until then it has the room of whatever was open before.
  await expect.poll(() => panel.style.getPropertyValue('--ui-room')).toBe(`${panel.offsetHeight}px`);
  const top = () => Math.round(page.getByText('Collect Sample').element().getBoundingClientRect().top);
  const before = top();
  // The next request, of whose patient nothing has come yet.
  await rerender(view());
  // The 60px warning is gone for now, and the button would rise by that much if the room were not
  // kept.
  expect(top()).toBe(before);
  await rerender(view(warned));
  expect(top()).toBe(before);
});

test('the buttons of a record that grows higher than the one before come with it', async () => {
  const view = (name: string, warning?: string) => (
    <VeltoProvider>
      <SidePanel key={name} title={name} onClose={() => {}} foot={<Button>Accept</Button>}>
        {warning && <p style={{ height: 60 }}>{warning}</p>}
        <Below of={[{ data: warning, error: undefined, waiting: false }]}>Full blood count</Below>
      </SidePanel>
    </VeltoProvider>
  );
  // A lone space counts as a warning, so the first record is drawn with its 60px paragraph and
  // nothing to read in it.
  const { container, rerender } = await render(view('Mary Kila', ' '));
  const room = () => container.querySelector<HTMLElement>('.ui-panel')!.style.getPropertyValue('--ui-room');
  await expect.poll(room).not.toBe('0px');
  const accept = page.getByText('Accept');
  // Another key makes a new panel. Its warning has not come, so the foot is there but must stay
  // hidden until the content above it is known.
  await rerender(view('Paul Tau'));
  await expect.element(accept).not.toBeVisible();
  await rerender(view('Paul Tau', 'Pregnant, 41 weeks'));
  await expect.element(accept).toBeVisible();
});

test('the buttons of a long record stand within the window, whatever stands above its list', async () => {
  await render(
    <VeltoProvider>
      <div style={{ height: 220 }} />
      <WithSidePanel
        panel={
          <SidePanel title="Amoxicillin" onClose={() => {}} foot={<Button>Export CSV</Button>}>
            <div style={{ height: 3000 }} />
          </SidePanel>
        }
      >
        Recalls
      </WithSidePanel>
    </VeltoProvider>,
  );
  // The 220px block pushes the panel down and its content is 3000px high. The foot stays within
  // the window because the panel measures where it begins and hands that on as --ui-above.
  const { bottom } = page.getByText('Export CSV').element().getBoundingClientRect();
  expect(bottom).toBeLessThanOrEqual(window.innerHeight);
});
