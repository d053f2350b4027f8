import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { SkeletonRows } from '../data/SkeletonRows';
import { VeltoProvider } from '../theme/VeltoProvider';
import { PageCard } from './PageCard';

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
  raise('velto:logout');
  await first.rerender(show('Beds', 20));
  // Sizes are told together: with this one the other would have been heard.
  const other = await render(show('Wards', 40));
  const wards = other.container.querySelector<HTMLElement>('.ui-card')!;
  await expect.poll(() => Number.parseInt(wards.style.getPropertyValue('--ui-room'), 10)).toBeGreaterThan(40);
  await first.unmount();
  await other.unmount();
  await render(show('Beds'));
  expect(room()).toBeGreaterThan(300);
});
