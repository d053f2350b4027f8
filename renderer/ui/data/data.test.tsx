/*
 * Draws small components around the loading and acting hooks in a browser page and checks what
 * somebody sees of them. Most tests hand the component a fake server that records each request and
 * leaves it open, so the test decides when and in which order answers or failures come. The test
 * then picks a request by its index, settles it, and looks at the page again. Counting the
 * recorded requests shows whether something was asked once, again or not at all. Others use the
 * real client, a moved clock or a promise of their own where the order of requests is not the
 * point.
 */
import { startTransition, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { writesSettled } from '#core/http/underWay';
import { listOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { usePrompt } from '../dialogs/usePrompt';
import { PageCard } from '../page/PageCard';
import { SteadyList } from '../table/SteadyList';
import { queryClient } from '../theme/queryClient';
import { VeltoProvider } from '../theme/VeltoProvider';
import { ActionError } from './ActionError';
import { Loaded } from './Loaded';
import { useAction } from './useAction';
import { useAllThere } from './useAllThere';
import { type LoadedState, type LoadRequest, useKnown, useLoaded } from './useLoaded';

/** Requests that a test answers when it wants to. */
function slowServer() {
  // Requests stay here in the order they were asked and are never taken out, so an index keeps
  // meaning the same request and the length is the number of requests so far.
  const asked: { choice: string; signal: AbortSignal; answer: (rows: string[]) => void; fail: () => void }[] =
    [];
  // The signal is only recorded, not obeyed: an aborted request can still be answered, as happens
  // with an answer that is already on its way.
  const load = (choice: string, signal: AbortSignal) =>
    new Promise<string[]>((resolve, reject) => {
      asked.push({ choice, signal, answer: resolve, fail: () => reject(new Error('Server on fire')) });
    });
  // Waits until the request with this index, counted from 0, has been made: `nth(1)` needs two
  // entries. It fails the test if the request does not come in time.
  const nth = async (index: number) => {
    await vi.waitFor(() => expect(asked.length).toBeGreaterThan(index));
    return asked[index]!;
  };
  return { load, asked, nth };
}

/**
 * Takes the request as it is, so each test chooses what it exercises, such as `choice`, `view`,
 * `remember` or `shared`. The Refresh button stands outside `Loaded` and can be pressed in every
 * state, also while the first answer is due.
 */
function Rows(props: LoadRequest<string[]>) {
  const rows = useLoaded(props);
  return (
    <>
      <button type="button" onClick={rows.reload}>
        Refresh
      </button>
      <Loaded from={rows} failed="The rows could not be loaded." empty="No rows yet">
        {texts => texts.map(text => <p key={text}>{text}</p>)}
      </Loaded>
    </>
  );
}

/**
 * The ward is both the `choice` and an argument of `load`, so pressing another button changes what
 * is asked. Tests that announce a change rely on `beds` being the collection named here.
 */
function Wards({ load }: { load: (ward: string, signal: AbortSignal) => Promise<string[]> }) {
  const [ward, setWard] = useState('A');
  return (
    <VeltoProvider>
      {['A', 'B'].map(each => (
        <button type="button" key={each} onClick={() => setWard(each)}>{`Ward ${each}`}</button>
      ))}
      <Rows choice={[ward]} load={signal => load(ward, signal)} changes={['beds']} />
    </VeltoProvider>
  );
}

// Goes from A to B and back to A before B has answered: the three requests have the indexes 0, 1
// and 2.
test('shows no answer under another choice', async () => {
  const server = slowServer();
  await render(<Wards load={server.load} />);
  (await server.nth(0)).answer(['Grace in ward A']);
  await expect.element(page.getByText('Grace in ward A')).toBeVisible();

  await page.getByRole('button', { name: 'Ward B' }).click();
  // The rows of A have to go before B has answered; otherwise patients of one ward would stand
  // under the name of another.
  await expect.element(page.getByText('Grace in ward A')).not.toBeInTheDocument();
  const forB = await server.nth(1);
  await page.getByRole('button', { name: 'Ward A' }).click();
  // Nobody waits for ward B any more once A is chosen again, so its request has to be cancelled.
  expect(forB.signal.aborted).toBe(true);
  // Answered in spite of the abort: the hook itself has to ignore what comes too late, and must
  // not count on the server falling silent.
  forB.answer(['Peter in ward B']);
  (await server.nth(2)).answer(['Grace again']);
  await expect.element(page.getByText('Grace again')).toBeVisible();
  await expect.element(page.getByText('Peter in ward B')).not.toBeInTheDocument();
});

test('an answer that comes while its page is still being drawn is not asked for again', async () => {
  // The promise is already resolved, so its answer can arrive in the first pause that the drawing
  // makes.
  const load = vi.fn(() => Promise.resolve(['Bed 1']));
  function LongChart() {
    // Keeps the thread busy for 10 ms. Eight charts make at least 80 ms, long enough for React to
    // pause between them in a transition, and for the answer to come before the page is shown.
    for (const end = performance.now() + 10; performance.now() < end; );
    return null;
  }
  function Dashboard() {
    const [isOpen, setOpen] = useState(false);
    return (
      <>
        <button type="button" onClick={() => startTransition(() => setOpen(true))}>
          Open
        </button>
        {isOpen && <Rows load={load} />}
        {isOpen && Array.from('12345678', each => <LongChart key={each} />)}
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Dashboard />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Open' }).click();
  await expect.element(page.getByText('Bed 1')).toBeVisible();
  // A second call would mean that the answer that came during the drawing was lost, or was taken
  // for outdated once the page stood.
  expect(load).toHaveBeenCalledOnce();
});

// Four requests in a row: a failure without any rows, an empty list, a row, and a failure with
// that row still there. Each has to look different.
test('tells failed, empty and old rows apart', async () => {
  const server = slowServer();
  await render(<Wards load={server.load} />);
  (await server.nth(0)).fail();
  // Title and reason are separate elements, so their texts follow each other without a space.
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('The rows could not be loaded.Server on fire');
  await expect.element(page.getByText('No rows yet')).not.toBeInTheDocument();

  await page.getByRole('button', { name: 'Try again' }).click();
  const second = await server.nth(1);
  // The second request is still open here. The failure stays until there is an answer, so that the
  // place does not change back to a placeholder on each try.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Server on fire');
  second.answer([]);
  await expect.element(page.getByText('No rows yet')).toBeVisible();

  await page.getByRole('button', { name: 'Refresh' }).click();
  (await server.nth(2)).answer(['Bed 1']);
  await expect.element(page.getByText('Bed 1')).toBeVisible();

  await page.getByRole('button', { name: 'Refresh' }).click();
  (await server.nth(3)).fail();
  // With data at hand a failure becomes a line above the rows; it takes their place only where
  // nothing was ever loaded.
  await expect.element(page.getByText(/Could not be refreshed/)).toBeVisible();
  await expect.element(page.getByText('Bed 1')).toBeVisible();
});

test('what waits for a list above it comes in the end, and stays while a list that failed is asked for again', async () => {
  const server = slowServer();
  // Keeps the value of each drawing, since the first one is over by the time the test can look at
  // the page.
  const drawn: boolean[] = [];
  function Below() {
    const above = useLoaded({ load: signal => server.load('', signal) });
    const isThere = useAllThere(above);
    drawn.push(isThere);
    return (
      <>
        <button type="button" onClick={above.reload}>
          Refresh
        </button>
        {isThere && <input aria-label="Note" />}
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Below />
    </VeltoProvider>,
  );
  // The request has not been answered yet, and still the field comes: waiting for what is above
  // has an end. `fill` itself waits for the field to appear.
  await page.getByLabelText('Note').fill('Night of Anna');
  expect(drawn[0]).toBe(false);
  server.asked[0]!.fail();
  await page.getByRole('button', { name: 'Refresh' }).click();
  await server.nth(1);
  // The field has no state in React, so the text survives only if the element itself stays. Had
  // `isThere` become false during the second request, the field would be back empty.
  await expect.element(page.getByLabelText('Note')).toHaveValue('Night of Anna');
});

test('what is remembered between screens is not shown to the next person', async () => {
  const server = slowServer();
  // Each call mounts a whole new tree, so rows that are there before an answer can only come from
  // what is kept outside the components.
  const open = () =>
    render(
      <VeltoProvider>
        <Rows remember="nurses" load={signal => server.load('', signal)} />
      </VeltoProvider>,
    );
  const first = await open();
  (await server.nth(0)).answer(['Anna of Harbour Hospital']);
  await expect.element(page.getByText(/^Anna/)).toBeVisible();
  await first.unmount();
  const second = await open();
  // The second request is never answered, so this name is the remembered one. It is read without
  // waiting, because it has to be there from the start.
  expect(second.container.textContent).toContain('Anna');
  // The logout comes while the screen is still open, and closing it afterwards must not put the
  // names back into memory.
  raise('velto:logout');
  await second.unmount();
  const third = await open();
  expect(third.container.textContent).not.toContain('Anna');
  await third.unmount();

  // The second half covers an answer that arrives after the logout. `tells` uses the same name, so
  // whatever it left behind would show in the last `open()`.
  const telling = await render(
    <VeltoProvider>
      <Rows tells="nurses" load={signal => server.load('', signal)} />
    </VeltoProvider>,
  );
  const late = await server.nth(server.asked.length - 1);
  raise('velto:logout');
  // Asked for by the person who has left, answered when they are gone: it must not be kept for the
  // next one.
  late.answer(['Anna of Harbour Hospital']);
  await telling.unmount();
  expect((await open()).container.textContent).not.toContain('Anna');
});

test('pieces that show the same ask once; whoever comes after a change, or after the last has gone, asks anew', async () => {
  const server = slowServer();
  // The keys let a rerender keep the pieces that are there and mount only the added ones. Every
  // piece brings its own `load`, but the shared name and the choice are the same, which is what
  // makes it one request.
  const draw = (...pieces: string[]) => (
    <VeltoProvider>
      {pieces.map(piece => (
        <Rows
          key={piece}
          shared="allergies"
          choice={['Ada']}
          load={signal => server.load('', signal)}
          changes={['allergies']}
        />
      ))}
    </VeltoProvider>
  );
  const screen = await render(draw('head', 'chart'));
  (await server.nth(0)).answer(['Penicillin']);
  await expect.element(page.getByText('Penicillin').nth(1)).toBeVisible();
  await screen.rerender(draw('head', 'chart', 'list'));
  await expect.element(page.getByText('Penicillin').nth(2)).toBeVisible();
  // The third piece came after the answer and shows it without asking.
  expect(server.asked).toHaveLength(1);

  // Three pieces follow the same collection, yet the change must lead to one more request, not to
  // three: the count goes from 1 to 2.
  emitDataChanged('allergies');
  (await server.nth(1)).answer(['Penicillin', 'Latex']);
  await expect.element(page.getByText('Latex').nth(2)).toBeVisible();
  expect(server.asked).toHaveLength(2);

  emitDataChanged('allergies');
  // This piece comes when the change is already announced, so it must not settle for the answer
  // from before. It has to end up with "Eggs" like the others.
  await screen.rerender(draw('head', 'chart', 'list', 'prescription'));
  (await server.nth(2)).answer(['Penicillin', 'Latex', 'Eggs']);
  await expect.element(page.getByText('Eggs').nth(3)).toBeVisible();

  // The index equal to the present count exists only once a further request was made, so waiting
  // for it at the end proves that `head` asked anew after all pieces had gone.
  const before = server.asked.length;
  await screen.rerender(draw());
  await screen.rerender(draw('head'));
  await server.nth(before);
});

// The first request may have been read on the server before the save, so its answer cannot be
// relied on to contain it. Refresh must therefore lead to a second request, and to no third.
test('what is saved while the first answer is on its way is asked for as well', async () => {
  const server = slowServer();
  await render(
    <VeltoProvider>
      <Rows load={signal => server.load('', signal)} />
    </VeltoProvider>,
  );
  const first = await server.nth(0);
  await page.getByRole('button', { name: 'Refresh' }).click();
  first.answer(['Bed 1']);
  (await server.nth(1)).answer(['Bed 1', 'Bed 2']);
  await expect.element(page.getByText('Bed 2')).toBeVisible();
  expect(server.asked).toHaveLength(2);
});

test('loads anew when its collection changes', async () => {
  const server = slowServer();
  await render(<Wards load={server.load} />);
  (await server.nth(0)).answer(['Bed 1']);
  await expect.element(page.getByText('Bed 1')).toBeVisible();
  // Two collections are announced at once, and "Beds" is written differently from the `beds` that
  // `Wards` follows: the case of the letters must not matter.
  emitDataChanged(['patients', 'Beds'], 'update');
  // Allows three seconds, because the request need not follow the change at once.
  await vi.waitFor(() => expect(server.asked).toHaveLength(2), 3000);
  server.asked[1]!.answer(['Bed 2']);
  await expect.element(page.getByText('Bed 2')).toBeVisible();
});

test('an open record follows what others write when its window comes to the front', async () => {
  const server = slowServer();
  await render(<Wards load={server.load} />);
  (await server.nth(0)).answer(['Bed 1']);
  await expect.element(page.getByText('Bed 1')).toBeVisible();
  // Read before the clock is replaced: calling `Date.now` inside its own replacement would never
  // end.
  const now = Date.now();
  // Makes the answer 20 seconds old without waiting for it, so that coming back to the window is a
  // reason to ask again.
  vi.spyOn(Date, 'now').mockImplementation(() => now + 20_000);
  window.dispatchEvent(new Event('focus'));
  (await server.nth(1)).answer(['Bed 2']);
  await expect.element(page.getByText('Bed 2')).toBeVisible();
  vi.restoreAllMocks();
});

// Only `view` changes here, not `choice`. That is why the old rows may stay while the next page
// loads, unlike in the test with the wards.
test('keeps the rows of the same choice while another page of them loads, but opens none', async () => {
  const server = slowServer();
  const opened = vi.fn();
  function Pages() {
    const [at, setAt] = useState(1);
    return (
      // biome-ignore lint/a11y: stands for rows that open on a click
      <div onClick={event => opened((event.target as Element).tagName)}>
        <VeltoProvider>
          <button type="button" onClick={() => setAt(at + 1)}>
            Next
          </button>
          <Rows choice={['A']} view={[at]} load={signal => server.load(`${at}`, signal)} />
        </VeltoProvider>
      </div>
    );
  }
  await render(<Pages />);
  (await server.nth(0)).answer(['Row 1']);
  await expect.element(page.getByText('Row 1')).toBeVisible();
  await page.getByRole('button', { name: 'Next' }).click();
  await server.nth(1);
  // The old row is still visible but belongs to the page before. A click on it must not get
  // through to the surrounding `div`, which stands for a handler that opens a record.
  await page.getByText('Row 1').click();
  // The single entry comes from pressing Next; a click that got through would add a second one.
  expect(opened.mock.calls).toEqual([['BUTTON']]);
  server.asked[1]!.fail();
  await expect.element(page.getByRole('alert')).toBeVisible();
  // After the failure the page number already says 2, so the row of page 1 must not go on standing
  // under it.
  await expect.element(page.getByText('Row 1')).not.toBeInTheDocument();
});

test('without connection shows the copy of this device as such, and never an empty list for a missing one', async () => {
  const { world } = await startWork('frontdesk');
  // Goes through the real client instead of the fake server, because it is the client that answers
  // from the device and marks such an answer. `limit: 3` explains the three paragraphs expected
  // below.
  const load = async (search: string, signal: AbortSignal) => {
    const answer = await apiClient.get('/patients', { search, limit: 3 }, { signal, _noMerge: true });
    return listOf(answer, 'patients').map(patient => `${patient._id}`);
  };
  function Search() {
    const [search, setSearch] = useState('');
    return (
      <VeltoProvider>
        <button type="button" onClick={() => setSearch('Somebody')}>
          Search
        </button>
        <Rows choice={[search]} load={signal => load(search, signal)} />
      </VeltoProvider>
    );
  }
  await render(<Search />);
  await vi.waitFor(() => expect(document.querySelectorAll('p').length).toBe(3));
  await world.fail({ server: 'ehr', mode: 'down' });
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect.element(page.getByText(/copy on this device/)).toBeVisible();
  expect(document.querySelectorAll('p').length).toBe(3);

  // This search was not made while there was a connection, so the device holds nothing for it.
  // That has to be told as a failure: "No rows yet" would claim that there is no such patient.
  await page.getByRole('button', { name: 'Search' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('this device has no copy');
});

test('what was only entered here stands below "could not be loaded", and is not counted', async () => {
  function Notes() {
    const load = async () => [{ _id: 'local_1', note: 'Feels better' }];
    // The marks are laid over a normal answer, so no lost connection is needed. Both are set, and
    // `onlyOwn` has to win: `Oldness` checks it before `fromCache`.
    const notes = { ...useLoaded({ load }), fromCache: true, onlyOwn: true };
    return (
      <PageCard title="Notes" count={notes.data?.length}>
        <Loaded from={notes} failed="The notes could not be loaded.">
          {rows => rows.map(({ _id, note }) => <p key={_id}>{note}</p>)}
        </Loaded>
      </PageCard>
    );
  }
  await render(
    <VeltoProvider>
      <Notes />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('Feels better')).toBeVisible();
  await expect.element(page.getByRole('status')).toHaveTextContent('The notes could not be loaded.');
  // The one note would give a count of 1, which would pass for the number of all notes although
  // the others could not be loaded.
  await expect.element(page.getByText('1', { exact: true })).not.toBeVisible();
});

test('an action runs once at a time, keeps its error in place and reloads after success', async () => {
  const server = slowServer();
  const reload = vi.fn(async () => {});
  const results: boolean[] = [];
  function Sign() {
    // `AbortSignal.any([])` is a signal that never aborts; it only fills the second parameter of
    // `load`.
    const sign = useAction((note: string) => server.load(note, AbortSignal.any([])), { reload: { reload } });
    return (
      <VeltoProvider>
        <ActionError of={sign} />
        <button type="button" onClick={async () => results.push(await sign.run('note'))}>
          {sign.busy ? 'Signing' : 'Sign'}
        </button>
      </VeltoProvider>
    );
  }
  await render(<Sign />);
  // The second press comes while the first is under way: it sends nothing and its `run` answers
  // false straight away.
  await userEvent.dblClick(page.getByRole('button'));
  expect(server.asked).toHaveLength(1);
  server.asked[0]!.fail();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Server on fire');
  // A plain failure does not reload. The refusals with status 409 further down do, because there
  // the record itself has changed.
  expect(reload).not.toHaveBeenCalled();

  await page.getByRole('button', { name: 'Sign' }).click();
  // The old message goes as soon as the same act is tried again, before the new answer is there.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  (await server.nth(1)).answer([]);
  // Needs `exact`, since "Signing" contains "Sign" and would be found while the act is still under
  // way.
  await expect.element(page.getByRole('button', { name: 'Sign', exact: true })).toBeVisible();
  expect(reload).toHaveBeenCalledOnce();
  // In the order they were settled: the second press of the double click, the first press that
  // failed, and the later try that succeeded.
  expect(results).toEqual([false, false, true]);
});

// The message stands above the rows and would push them down by its height as it appears. Whoever
// presses again without looking would then accept the wrong person, so the rows may only move once
// the pointer has left them.
test('a refused act pushes no other row under the pointer, where somebody would try it again', async () => {
  const server = slowServer();
  function Requests() {
    const accept = useAction((name: string) => server.load(name, AbortSignal.any([])));
    return (
      <>
        <ActionError of={accept} />
        <h1 style={{ height: 80 }}>Requests</h1>
        <ul data-rows inert={accept.busy}>
          {['Grace Tamba', 'Peter Kaupa'].map(name => (
            <li key={name}>
              <button type="button" onClick={() => accept.run(name)}>{`Accept ${name}`}</button>
            </li>
          ))}
        </ul>
        <ul data-rows style={{ height: 3000 }}>
          <li>Decided</li>
        </ul>
      </>
    );
  }
  await render(<Requests />, { wrapper: VeltoProvider });
  const second = page.getByRole('button', { name: 'Accept Peter Kaupa' });
  // The distance of the second row from the top of the window; any message that took up space
  // above it would change this number.
  const top = () => second.element().getBoundingClientRect().top;
  const before = top();
  await second.click();
  // In a dialog the rows are switched off meanwhile, and a hand that trembles points at none of them.
  await second.hover({ force: true, position: { x: 5, y: 5 } });
  // An inert list is not hit by the pointer, so `:hover` cannot tell that the hand rests on a row.
  // The rows have to hold still all the same.
  expect(document.querySelector('[data-rows]:hover')).toBeNull();
  (await server.nth(0)).fail();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Server on fire');
  expect(top()).toBe(before);
  // Another list with `data-rows` counts just as much: moving from one to the other does not yet
  // let the message take its space.
  await page.getByText('Decided').hover();
  expect(top()).toBe(before);
  // The heading is 80 high and is no row. Only now may the message push what is below it.
  await page.getByRole('heading').hover({ position: { x: 5, y: 75 } });
  await expect.poll(top).toBeGreaterThan(before);

  // Nor when it goes, as they try again.
  const pushed = top();
  // The message goes at once, but its space stays: otherwise the row would jump back up under the
  // pointer in the middle of the second try.
  await second.click();
  expect(page.getByRole('alert').elements()).toHaveLength(0);
  expect(top()).toBe(pushed);
  (await server.nth(1)).fail();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(top()).toBe(pushed);

  // Far down the page does not scroll to it either: they read it where they are.
  second.element().scrollIntoView();
  const scrolled = top();
  await second.click();
  (await server.nth(2)).fail();
  // Down here the message in its place is out of sight, so the text is expected twice: there, and
  // once more where it can be read without scrolling.
  await expect.poll(() => page.getByText('Server on fire').elements()).toHaveLength(2);
  expect(top()).toBe(scrolled);
});

// Here the message belongs to a row itself. In the narrow wrapping row it takes a line of its own,
// so each change of its height moves all rows below.
test('whoever tries a refused act again below its message in a row has no other row under the pointer', async () => {
  const server = slowServer();
  function Request({ name }: { name: string }) {
    const accept = useAction(() => server.load(name, AbortSignal.any([])));
    return (
      <li style={{ display: 'flex', flexWrap: 'wrap', width: 180 }}>
        <ActionError of={accept} />
        <button type="button" onClick={accept.run}>{`Accept ${name}`}</button>
      </li>
    );
  }
  await render(
    <ul data-rows>
      <Request name="Grace Tamba" />
      <Request name="Peter Kaupa" />
    </ul>,
    { wrapper: VeltoProvider },
  );
  const [first, second] = ['Grace Tamba', 'Peter Kaupa'].map(name =>
    page.getByRole('button', { name: `Accept ${name}` }),
  );
  const alert = page.getByRole('listitem').getByRole('alert');
  const top = () => second!.element().getBoundingClientRect().top;
  await first!.click();
  (await server.nth(0)).fail();
  await expect.element(alert).toBeVisible();
  const pushed = top();
  await first!.click();
  expect(alert.elements()).toHaveLength(0);
  // Grace's message is gone but its height is kept, so Peter's button stays where it was until the
  // next answer.
  expect(top()).toBe(pushed);
  (await server.nth(1)).fail();
  await expect.element(alert).toBeVisible();
  expect(top()).toBe(pushed);
});

test('what is confirmed for another row while one is being deleted waits for its turn, and no failure is lost', async () => {
  const server = slowServer();
  function Beds() {
    const prompt = usePrompt();
    const remove = useAction(({ _id }: { _id: string }) => server.load(_id, AbortSignal.any([])));
    const ask = async (_id: string) => {
      // Only what was confirmed with yes reaches `run` here. Such a run waits for its turn while
      // another is under way, whereas the direct press of "At once" is dropped.
      if (await prompt.confirm({ title: `Delete ${_id}?`, confirmLabel: 'Delete' })) void remove.run({ _id });
    };
    return (
      <>
        <ActionError of={remove} />
        {['Bed 1', 'Bed 2'].map(id => (
          <button type="button" key={id} onClick={() => ask(id)}>
            {id}
          </button>
        ))}
        <button type="button" onClick={() => remove.run({ _id: 'Bed 3' })}>
          At once
        </button>
        <p>{remove.busy ? 'Deleting' : 'All done'}</p>
      </>
    );
  }
  await render(<Beds />, { wrapper: VeltoProvider });
  const confirm = async (id: string) => {
    await page.getByRole('button', { name: id }).click();
    await page
      .getByRole('dialog', { name: `Delete ${id}?` })
      .getByRole('button', { name: 'Delete' })
      .click();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  };
  // The first is sent and the second waits. The other two repeat records that are already under
  // way or waiting, so four confirmations make two requests.
  for (const id of ['Bed 1', 'Bed 2', 'Bed 1', 'Bed 2']) await confirm(id);
  await page.getByRole('button', { name: 'At once' }).click();
  expect(server.asked).toHaveLength(1);
  const signOut = vi.fn();
  // Stands for a logout that waits for open writes. It has to wait for the queued deletion as
  // well, not only for the one that was sent first.
  void writesSettled().then(signOut);
  server.asked[0]!.fail();
  const second = await server.nth(1);
  expect(signOut).not.toHaveBeenCalled();
  second.answer([]);
  await expect.element(page.getByText('All done')).toBeVisible();
  await expect.poll(() => signOut.mock.calls).toHaveLength(1);
  // The deletion of Bed 2 succeeded after that of Bed 1 had failed; the success must not wipe out
  // the earlier message.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Server on fire');
  expect(server.asked.map(({ choice }) => choice)).toEqual(['Bed 1', 'Bed 2']);
});

test('whoever goes on with another record at once still reads why the one before failed', async () => {
  // Only the date is replaced, so timers still run while the clock stands still: the press on the
  // second bed comes at the very moment of the failure, however slow the test is.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const server = slowServer();
  function Beds() {
    const clean = useAction(({ _id }: { _id: string }) => server.load(_id, AbortSignal.any([])));
    return (
      <>
        <ActionError of={clean} />
        {['Bed 1', 'Bed 2'].map(_id => (
          <button type="button" key={_id} onClick={() => clean.run({ _id })}>
            {_id}
          </button>
        ))}
      </>
    );
  }
  await render(<Beds />, { wrapper: VeltoProvider });
  await page.getByRole('button', { name: 'Bed 1' }).click();
  server.asked[0]!.fail();
  await expect.element(page.getByText('Server on fire')).toBeVisible();
  await page.getByRole('button', { name: 'Bed 2' }).click();
  (await server.nth(1)).answer([]);
  // Trying the same record again would clear its message. This was another record, so neither the
  // press nor its success may take away what was said about Bed 1.
  await expect.element(page.getByText('Server on fire')).toBeVisible();
});

test.each([
  ['', false],
  [', also right after another act that was saved', true],
])(
  'after a refusal the next row does not come under the pointer in place of one that is gone%s',
  async (_, hasSaved) => {
    const gone = new ApiError('Somebody has taken this task', { status: 409 });
    function Tasks() {
      const [tasks, setTasks] = useState(['Task 1', 'Task 2']);
      const [isSaved, setSaved] = useState(false);
      // Stands for a list from which somebody else has meanwhile taken the first task.
      const reload = async () => setTasks(['Task 2']);
      const accept = useAction((_task: string) => Promise.reject(gone), { reload: { reload } });
      // Announces a change as a saved act would, just before the refusal. The label then changes
      // to "Noted", so the test can tell that the press has been handled.
      const note = () => {
        emitDataChanged('tasks', 'update');
        setSaved(true);
      };
      return (
        <>
          <SteadyList>
            {tasks.map(task => (
              <li key={task}>
                <button type="button" onClick={() => accept.run(task)}>
                  {task}
                </button>
              </li>
            ))}
          </SteadyList>
          <ActionError of={accept} />
          <button type="button" onClick={note}>
            {isSaved ? 'Noted' : 'Note'}
          </button>
        </>
      );
    }
    await render(<Tasks />, { wrapper: VeltoProvider });
    const names = () => [...document.querySelectorAll('li')].map(row => row.textContent);
    if (hasSaved) {
      await page.getByRole('button', { name: 'Note' }).click();
      await expect.element(page.getByRole('button', { name: 'Noted' })).toBeVisible();
    }
    await page.getByRole('button', { name: 'Task 1' }).click();
    // The row that is gone stays in its place, switched off. If it went at once, Task 2 would move
    // up under the pointer and the next press would accept it.
    await expect.poll(() => document.querySelector('li')?.inert).toBe(true);
    expect(names()).toEqual(['Task 1', 'Task 2']);
  },
);

test('a refusal shows the record as it is by now, and is told even when its row is gone', async () => {
  // Changed in the middle of the test: `load` reads it anew at each request, so the next reload
  // brings what is in it by then.
  let notes = ['Note of Grace', 'Note of Peter'];
  const gone = new ApiError('Somebody has signed this already', { status: 409 });
  function Note({ text, reload }: { text: string; reload: LoadedState<string[]> }) {
    const sign = useAction(async () => Promise.reject(gone), { reload });
    return (
      <div>
        <ActionError of={sign} />
        <button type="button" onClick={() => sign.run()}>{`Sign ${text}`}</button>
      </div>
    );
  }
  function Notes() {
    const loaded = useLoaded({ load: async () => notes });
    return (
      <Loaded from={loaded}>
        {texts => texts.map(text => <Note key={text} text={text} reload={loaded} />)}
      </Loaded>
    );
  }
  await render(
    <VeltoProvider>
      <Notes />
    </VeltoProvider>,
  );
  const button = page.getByRole('button', { name: 'Sign Note of Grace' });
  await button.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Somebody has signed this already');
  // The second refusal reloads a list without this note. The row goes, and with it the
  // `ActionError` that would have shown the reason, so the message has to appear outside the row.
  notes = ['Note of Peter'];
  await button.click();
  await expect.element(button).not.toBeInTheDocument();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Somebody has signed this already');
});

test('whoever is refused, tries again and succeeds is not told "refused" once the dialog has closed', async () => {
  // Refuses the first call only; each later one succeeds.
  const save = vi
    .fn(async () => {})
    .mockRejectedValueOnce(new ApiError('The dose was changed meanwhile', { status: 409 }));
  function Dose() {
    const [isOpen, setOpen] = useState(true);
    return isOpen ? <DoseForm onDone={() => setOpen(false)} /> : <p>Closed</p>;
  }
  function DoseForm({ onDone }: { onDone: () => void }) {
    // This reload never ends, so the refusal is still waiting for it when the second try succeeds
    // and closes the form. What is left of it must not be told afterwards, since the dose has been
    // saved.
    const saving = useAction(save, { reload: { reload: () => new Promise(() => {}) }, onDone });
    return (
      <>
        <ActionError of={saving} />
        <button type="button" onClick={() => saving.run()}>
          Save dose
        </button>
      </>
    );
  }
  await render(<Dose />, { wrapper: VeltoProvider });
  const refusal = page.getByText('The dose was changed meanwhile');
  await page.getByRole('button', { name: 'Save dose' }).click();
  await expect.element(refusal).toBeVisible();
  await page.getByRole('button', { name: 'Save dose' }).click();
  await expect.element(page.getByText('Closed')).toBeVisible();
  expect(refusal.elements()).toEqual([]);
});

test('a refusal that comes when somebody has gone on to another view is told there', async () => {
  let refuse = (_: Error) => {};
  // The function given to `Promise` runs at once, so `refuse` already rejects this promise before
  // the component is drawn.
  const answer = new Promise<void>((_, reject) => {
    refuse = reject;
  });
  function Order() {
    const cancel = useAction(() => answer);
    return (
      <button type="button" onClick={() => cancel.run()}>
        Cancel order
      </button>
    );
  }
  const view = await render(<Order />);
  await page.getByRole('button', { name: 'Cancel order' }).click();
  // The view goes while the act is still open. Its reason can then only be read if it is told
  // somewhere that does not belong to this view.
  await view.unmount();
  refuse(new ApiError('This order has been dispensed', { status: 409 }));
  await expect.element(page.getByText('This order has been dispensed')).toBeVisible();
});

test('who follows what others load changes in the middle of nobody’s drawing', async () => {
  // React reports through `console.error` when one component changes another while it is being
  // drawn, so no call at all is the proof asked for at the end.
  const complaints = vi.spyOn(console, 'error');
  function Head() {
    return <p>{useKnown<string>('patient-head', ['Grace']).data}</p>;
  }
  function Patient() {
    const [isOpen, setIsOpen] = useState(false);
    const open = () => {
      // Puts the value where `useKnown` looks for it, without any request. In the same step `Rows`
      // is opened, so the news reaches `Head` while another loading piece is being mounted.
      queryClient.setQueryData(['patient-head', ['Grace'], []], { value: 'Allergy: penicillin' });
      setIsOpen(true);
    };
    return (
      <VeltoProvider>
        <button type="button" onClick={open}>
          Open
        </button>
        {isOpen && <Rows load={async () => ['Paracetamol']} />}
        <Head />
      </VeltoProvider>
    );
  }
  await render(<Patient />);
  await page.getByRole('button', { name: 'Open' }).click();
  await expect.element(page.getByText('Allergy: penicillin')).toBeVisible();
  await expect.element(page.getByText('Paracetamol')).toBeVisible();
  expect(complaints).not.toHaveBeenCalled();
});

// The content is 400 high and the placeholder a single line. Without the former height being kept,
// "Deaths" would jump up while June loads and down again afterwards.
test('what stands below stays where it is while another period loads, however short its placeholder', async () => {
  const answers: (() => void)[] = [];
  function Report() {
    const [period, setPeriod] = useState('May');
    const from = useLoaded({
      choice: [period],
      load: () => new Promise<string>(resolve => answers.push(() => resolve(`Births in ${period}`))),
    });
    return (
      <>
        <button type="button" onClick={() => setPeriod('June')}>
          June
        </button>
        <Loaded from={from} skeleton={<p>Counting</p>}>
          {text => <p style={{ height: 400 }}>{text}</p>}
        </Loaded>
        <footer>Deaths</footer>
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Report />
    </VeltoProvider>,
  );
  // Until the request is made there is no function at this index and the call throws; `waitFor`
  // then tries again, so this waits for the request and answers it in one.
  await vi.waitFor(() => answers[0]!());
  await expect.element(page.getByText('Births in May')).toBeVisible();
  const top = () => page.getByText('Deaths').element().getBoundingClientRect().top;
  const before = top();
  await page.getByRole('button', { name: 'June' }).click();
  await expect.element(page.getByText('Counting')).toBeVisible();
  // With 0 digits a difference of less than half a pixel is allowed, which leaves room for rounded
  // heights.
  expect(top()).toBeCloseTo(before, 0);
  await vi.waitFor(() => answers[1]!());
  await expect.element(page.getByText('Births in June')).toBeVisible();
});
