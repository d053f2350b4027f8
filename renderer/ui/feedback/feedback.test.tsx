/*
 * Checks the feedback components in a real browser page. The toast tests run on fake timers, so
 * that seconds and hours pass at once; the others render through React and look at the resulting
 * elements. The last one takes a boundary through both of its ways to try again.
 */
import { Button } from '@mantine/core';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Boundary } from './Boundary';
import { EmptyState } from './EmptyState';
import { Skeleton, SkeletonRepeat } from './Skeleton';
import { Toast } from './Toast';

describe('a toast', () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    // Takes leftover toasts away with their container, so the next test starts with none;
    // `getContainer` makes a new one on demand.
    Toast.getContainer().remove();
    vi.useRealTimers();
  });
  const messages = () => [...document.querySelectorAll('.toast-message')].map(each => each.textContent);

  test('stays for its time, fades and is gone', () => {
    const toast = Toast.error('No bed is free');
    // Errors last 4000 ms: at 3999 nothing has begun, one more starts the fade, and 300 after that
    // the element is gone.
    vi.advanceTimersByTime(3999);
    expect(toast.style.animation).toBe('');
    vi.advanceTimersByTime(1);
    expect(toast.style.animation).toContain('slideOut');
    vi.advanceTimersByTime(300);
    expect(messages()).toEqual([]);
  });

  test('without a duration stays until it is clicked', () => {
    const toast = Toast.show({ message: 'Read this', duration: 0 });
    vi.advanceTimersByTime(3_600_000);
    expect(messages()).toEqual(['Read this']);
    toast.click();
    expect(messages()).toEqual([]);
  });

  test('shows its message as text, the newest last, in one container', () => {
    // Goes through `window.Toast`, so the global registration is tested as well. The second
    // message would become an image if it were parsed as HTML.
    for (const message of ['one', '<img src=x onerror=alert(1)>', 'three & four']) window.Toast.info(message);
    expect(messages()).toEqual(['one', '<img src=x onerror=alert(1)>', 'three & four']);
    expect(document.querySelectorAll('.toast-container')).toHaveLength(1);
  });

  test('of an unknown kind looks like information', () => {
    const toast = Toast.show({ message: 'x', type: 'critical' });
    // The unknown word still becomes a class, for styling; only the drawing falls back.
    expect(toast.className).toBe('toast critical');
    expect(toast.querySelector('svg')?.outerHTML).toBe(Toast.getIcon('info').outerHTML);
  });
});

test('an empty state of an unknown type or size still has its picture', async () => {
  const { container } = await render(
    <VeltoProvider>
      <EmptyState type="inventory" size="huge" title="No suppliers" />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('heading', { name: 'No suppliers' })).toBeVisible();
  const picture = container.querySelector('img')!;
  // `decode` rejects when the image cannot be loaded, so this proves that the address leads to a
  // picture.
  await picture.decode();
  // `inventory` has no entry and gets the picture of `data`, and `huge` becomes medium. With
  // neither description nor action there is no paragraph and no button.
  expect(picture.src).toContain('Data_empty');
  expect(container.querySelector('.empty-state-medium')).not.toBeNull();
  expect(container.querySelector('button, p')).toBeNull();
});

test('placeholders take the size they are given', async () => {
  const { container } = await render(
    <SkeletonRepeat count={2}>
      {index => <Skeleton variant="title" width={index ? '50%' : 120} style={{ width: 10, height: 7 }} />}
    </SkeletonRepeat>,
  );
  const shapes = [...container.querySelectorAll<HTMLElement>('.mk-skel-title[aria-hidden="true"]')];
  // The `width` property wins over the 10 in `style`, and React writes the number 120 as 120px. No
  // `height` is given, so the 7 from `style` stays.
  expect(shapes.map(({ style }) => [style.width, style.height])).toEqual([
    ['120px', '7px'],
    ['50%', '7px'],
  ]);
});

test('what fails while it is drawn leaves the rest, and another screen or a click is another try', async () => {
  // React reports caught drawing errors on the console; this keeps them out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let fails = true;
  const Screen = ({ name }: { name: string }) => {
    if (fails) throw new Error(`${name} is broken`);
    return <p>{name} is drawn</p>;
  };
  const shown = (name: string) => (
    <>
      <h1>Sidebar</h1>
      <Boundary
        of={name}
        failed={(error, again) => <Button onClick={again}>{(error as Error).message}</Button>}
      >
        <Screen name={name} />
      </Boundary>
    </>
  );
  const { rerender } = await render(shown('Beds'), { wrapper: VeltoProvider });
  await expect.element(page.getByRole('heading', { name: 'Sidebar' })).toBeVisible();
  // A changed `of` clears the failure and draws again. The screen still throws, now with the new
  // name, which shows that it was really tried.
  await rerender(shown('Wards'));
  const broken = page.getByRole('button', { name: 'Wards is broken' });
  await expect.element(broken).toBeVisible();
  // Must change before the click, or the new try would fail like the last.
  fails = false;
  await broken.click();
  await expect.element(page.getByText('Wards is drawn')).toBeVisible();
  vi.restoreAllMocks();
});
