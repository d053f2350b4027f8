/*
 * Checks in a real browser in which order InTurn lets the pieces of a page appear, using their
 * true positions. Most tests render pieces as not ready, rerender them as ready and wait a frame,
 * since several placeholders are measured together in one. Where waiting time matters, the timers
 * are faked and advanced by hand. The last tests turn to focus and to the room that a card takes.
 */
import { useEffect, useRef } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PageCard } from '../page/PageCard';
import { StatTiles } from '../page/StatTiles';
import { VeltoProvider } from '../theme/VeltoProvider';
import { InTurn } from './InTurn';

/**
 * The name is on the button only once the piece is shown; before that it stands in the
 * placeholder's text. So looking for the button tells which of the two is drawn.
 */
const Piece = ({ name, ready }: { name: string; ready: boolean }) => (
  <section>
    <InTurn ready={ready} placeholder={<p>{name} is loading</p>}>
      {() => <button type="button">{name}</button>}
    </InTurn>
  </section>
);

const Ward = ({ beds, tasks }: { beds: boolean; tasks: boolean }) => (
  <VeltoProvider>
    <Piece name="Beds" ready={beds} />
    <Piece name="Tasks" ready={tasks} />
  </VeltoProvider>
);

// Only some tests fake the timers. Without this, the later ones that wait in real time would hang
// on a stopped clock.
afterEach(() => void vi.useRealTimers());

const button = (name: string) => page.getByRole('button', { name });

/** The page is measured with the next picture of it; whatever that decides stands in the same one. */
const nextPicture = () => new Promise(requestAnimationFrame);

test('what comes first is not pushed away by what comes above it, and a slow piece keeps nothing back for good', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { rerender } = await render(<Ward beds={false} tasks={false} />);
  // The render has asked for its measuring frame before this one is asked for, so the pieces know
  // what they wait for once this resolves.
  await nextPicture();
  await rerender(<Ward beds={false} tasks />);
  await nextPicture();
  // "Tasks" is ready, but "Beds" above it is not: it is told to wait.
  expect(button('Tasks').query()).toBeNull();
  await rerender(<Ward beds tasks />);
  await nextPicture();
  // With "Beds" here nothing is awaited any more, and one look releases both.
  expect([button('Beds').query(), button('Tasks').query()]).not.toContain(null);

  await rerender(<Ward beds={false} tasks={false} />);
  await nextPicture();
  await rerender(<Ward beds={false} tasks />);
  await nextPicture();
  expect(button('Tasks').query()).toBeNull();
  // Patience ends for both. "Tasks" is ready and shows itself; "Beds" has nothing to show and
  // keeps its placeholder.
  vi.advanceTimersByTime(600);
  await expect.element(button('Tasks')).toBeVisible();
  expect(button('Beds').query()).toBeNull();

  // Nor does it keep back what is opened later.
  await rerender(<Ward beds={false} tasks={false} />);
  await nextPicture();
  await rerender(<Ward beds={false} tasks />);
  await nextPicture();
  // No time was advanced since "Tasks" began anew. "Beds" is still marked slow, and a piece that
  // is here no longer waits for a slow one.
  expect(button('Tasks').query()).not.toBeNull();
});

test('tiles that are still to come hold their place, too: what stands below them waits', async () => {
  // An undefined value is a tile without its figure. The placeholder needs a height, since one
  // without any holds nobody back.
  const tiles = <StatTiles tiles={[{ label: 'Cases', value: undefined }]} />;
  await render(
    <VeltoProvider>
      <InTurn ready={false} placeholder={tiles}>
        {() => null}
      </InTurn>
      <PageCard title="Theatres">
        <Piece name="Theatres" ready={false} />
      </PageCard>
    </VeltoProvider>,
  );
  await nextPicture();
  expect(page.getByText('Cases').element()).toBeVisible();
  expect(page.getByText('Theatres is loading').element()).not.toBeVisible();
});

test('two cards of one slow answer come together; only one that takes very long is awaited in sight', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await render(
    <VeltoProvider>
      {['Trials', 'Referrals'].map(name => (
        <PageCard key={name} title={name}>
          <Piece name={name} ready={false} />
        </PageCard>
      ))}
    </VeltoProvider>,
  );
  await nextPicture();
  // Both are slow now, but that only frees pieces that have come. "Referrals" has not, so it still
  // waits for the card above and stays out of sight.
  vi.advanceTimersByTime(600);
  await nextPicture();
  await nextPicture();
  await expect.element(page.getByText('Trials is loading')).toBeVisible();
  await expect.element(page.getByText('Referrals is loading')).not.toBeVisible();
  // 600 and 2900 make 3500 ms: "Trials" is given up, and nothing waits for it any longer.
  vi.advanceTimersByTime(2900);
  await expect.element(page.getByText('Referrals is loading')).toBeVisible();
});

test('a long column of pieces that come at the same moment is drawn at once', async () => {
  const names = Array.from({ length: 120 }, (_, at) => `Bed ${at + 1}`);
  const Beds = ({ ready }: { ready: boolean }) => (
    <VeltoProvider>
      {names.map(name => (
        <Piece key={name} name={name} ready={ready} />
      ))}
    </VeltoProvider>
  );
  const { rerender } = await render(<Beds ready={false} />);
  await rerender(<Beds ready />);
  // A single frame must do for all 120. Each is ready, so none is added to the awaited ones, and
  // one pass tells them all that they wait for nothing.
  await nextPicture();
  expect(page.getByRole('button').elements()).toHaveLength(names.length);
});

test('a card that somebody reads stays in sight when something more is loaded in it', async () => {
  const Page = ({ isOpen }: { isOpen: boolean }) => (
    <VeltoProvider>
      <Piece name="Beds" ready={false} />
      <PageCard title="Tasks">
        <button type="button">Turn Mary</button>
        {isOpen && <Piece name="Notes" ready={false} />}
      </PageCard>
    </VeltoProvider>
  );
  const { rerender } = await render(<Page isOpen={false} />);
  // "Notes" begins to load below "Beds", which is still awaited in another place. A piece that
  // mounts within something already seen does not count as new, and is not hidden for that.
  await rerender(<Page isOpen />);
  await nextPicture();
  expect(page.getByText('Notes is loading').query()).not.toBeNull();
  expect(button('Turn Mary').query()).not.toBeNull();
});

test('what has come of several lists is there in a moment, though one of them is slow', async () => {
  const lists = (ready: boolean) => (
    <InTurn ready={ready} whole={false} placeholder={<p>Loading</p>}>
      {() => <button type="button">Emergency</button>}
    </InTurn>
  );
  // With `whole` false, being ready is not enough: the list appears when patience ends. The timers
  // are real here, so the expectation below polls until then.
  const { rerender } = await render(lists(false));
  await rerender(lists(true));
  await expect.element(button('Emergency')).toBeVisible();
});

test('a form that has come can be typed in at once', async () => {
  function Form({ ready }: { ready: boolean }) {
    const place = useRef<HTMLDivElement>(null);
    useEffect(() => {
      // Runs once when `ready` turns true, and not again. The button must be there in that same
      // step, which is why InTurn shows its content while rendering: shown by a later effect, it
      // would be missed here.
      if (ready) place.current?.querySelector('button')?.focus();
    }, [ready]);
    return (
      <div ref={place}>
        <Piece name="Result" ready={ready} />
      </div>
    );
  }
  const { rerender } = await render(<Form ready={false} />);
  await rerender(<Form ready />);
  await expect.element(button('Result')).toHaveFocus();
});

test('a card that loads has the room that it took last time, and in the end as much as it needs', async () => {
  // The placeholder is 400 high and the content 300 by default, so the position of "Order" below
  // the card gives away which height the card took.
  const Stock = ({ ready, height = 300 }: { ready: boolean; height?: number }) => (
    <VeltoProvider>
      <PageCard title="Low stock">
        <InTurn ready={ready} placeholder={<div style={{ height: 400 }}>Loading</div>}>
          {() => (
            <div>
              <div style={{ height }}>Gauze</div>
            </div>
          )}
        </InTurn>
      </PageCard>
      <button type="button">Order</button>
    </VeltoProvider>
  );
  // Rounded, so that fractions of a pixel do not fail the exact comparisons.
  const topOfNext = () => Math.round(button('Order').element().getBoundingClientRect().top);
  const before = await render(<Stock ready />);
  const top = topOfNext();
  await nextPicture();
  await nextPicture();
  await before.unmount();
  const { rerender } = await render(<Stock ready={false} />);
  // Still loading, yet "Order" stands where it stood under 300 of content, and not lower as the
  // placeholder of 400 would have it.
  await expect.poll(topOfNext).toBe(top);
  await rerender(<Stock ready height={500} />);
  // 500 instead of 300: the remembered room must not cut off content that has grown, so "Order"
  // moves down by 200.
  await expect.poll(topOfNext).toBe(top + 200);
});
