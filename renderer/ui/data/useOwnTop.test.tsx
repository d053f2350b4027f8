import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useOwnTop } from './useOwnTop';

function Place({ isOpen }: { isOpen: boolean }) {
  useOwnTop(isOpen);
  return (
    <main data-shell-main style={{ height: 200, overflow: 'auto' }}>
      <p style={{ height: isOpen ? 500 : 900 }}>{isOpen ? 'Record' : 'List'}</p>
    </main>
  );
}

test('a record that opens from far down in a list is seen from its top, and the list again where it was left', async () => {
  const { rerender } = await render(<Place isOpen={false} />);
  const main = page.getByRole('main').element();
  const scrolled = new Promise(done => main.addEventListener('scroll', done, { once: true }));
  main.scrollTop = 400;
  await scrolled;
  await rerender(<Place isOpen />);
  expect(main.scrollTop).toBe(0);
  await rerender(<Place isOpen={false} />);
  expect(main.scrollTop).toBe(400);
});
