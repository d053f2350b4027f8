import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { InTurn } from './InTurn';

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

const button = (name: string) => page.getByRole('button', { name });

test('what comes first is not pushed away by what comes above it, and a slow piece keeps nothing back for good', async () => {
  const { rerender } = await render(<Ward beds={false} tasks={false} />);
  await rerender(<Ward beds={false} tasks />);
  expect(button('Tasks').query()).toBeNull();
  await rerender(<Ward beds tasks />);
  expect([button('Beds').query(), button('Tasks').query()]).not.toContain(null);

  await rerender(<Ward beds={false} tasks={false} />);
  await rerender(<Ward beds={false} tasks />);
  await expect.element(button('Tasks')).toBeVisible();
  expect(button('Beds').query()).toBeNull();
});
