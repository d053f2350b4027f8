/*
 * Checks which heights of a card are remembered, by reading the `--ui-room` style that is set on
 * it. The remembered heights outlive a card that is unmounted, so each test uses titles of its
 * own.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { SkeletonRows } from '../data/SkeletonRows';
import { Skeleton } from '../feedback/Skeleton';
import { VeltoProvider } from '../theme/VeltoProvider';
import { PageCard } from './PageCard';

test('a card has the room of what was in it last, not of its placeholder', async () => {
  const show = (title: string, height?: number) => (
    <VeltoProvider>
      <PageCard title={title}>{height ? <div style={{ height }} /> : <Skeleton height={10} />}</PageCard>
    </VeltoProvider>
  );
  // Without the style this gives NaN, which is greater than nothing, so a poll goes on until a
  // height is set.
  const roomOf = (container: Element) =>
    Number.parseInt(
      container.querySelector<HTMLElement>('.ui-card')!.style.getPropertyValue('--ui-room'),
      10,
    );
  const team = await render(show('Team', 300));
  await expect.poll(() => roomOf(team.container)).toBeGreaterThan(300);
  // The same card now holds only a placeholder. Its smaller size is reported too, but must not
  // replace the height above 300.
  await team.rerender(show('Team'));
  // Sizes are told together: with this one the other has been heard.
  const other = await render(show('Others', 40));
  await expect.poll(() => roomOf(other.container)).toBeGreaterThan(40);
  expect(roomOf(team.container)).toBeGreaterThan(300);
  await team.unmount();
  await other.unmount();
});

test('a card that fails while somebody signs out has its usual room at the next sign-in', async () => {
  const show = (title: string, height?: number) => (
    <VeltoProvider>
      <PageCard title={title}>{height ? <div style={{ height }} /> : <SkeletonRows rows={1} />}</PageCard>
    </VeltoProvider>
  );
  const card = () => document.querySelector<HTMLElement>('.ui-card')!;
  const room = () => Number.parseInt(card().style.getPropertyValue('--ui-room'), 10);
  const first = await render(show('Beds', 300));
  await expect.poll(room).toBeGreaterThan(300);
  // Signing out stops the watching of all cards drawn so far. The 20px that follow stand for a
  // card that failed, and must not be remembered.
  raise('velto:logout');
  await first.rerender(show('Beds', 20));
  // Sizes are told together: with this one the other would have been heard.
  const other = await render(show('Wards', 40));
  const wards = other.container.querySelector<HTMLElement>('.ui-card')!;
  await expect.poll(() => Number.parseInt(wards.style.getPropertyValue('--ui-room'), 10)).toBeGreaterThan(40);
  await first.unmount();
  await other.unmount();
  // Drawn anew with a placeholder, the card finds its height under the same title and path. It is
  // read at once, without a poll.
  await render(show('Beds'));
  expect(room()).toBeGreaterThan(300);
});
