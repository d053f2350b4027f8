/*
 * Runs the picture carousel in a real browser and checks what it remembers between screens and how
 * it treats quick presses. The stored file name links one rendering to the next, so storage is
 * emptied before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AuthImageCarousel } from './AuthImageCarousel';
import { authImages } from './authImages';

beforeEach(() => localStorage.clear());

/**
 * Matches all the dots, not just the active one; nth counts them from 0.
 */
const shown = () => page.getByRole('button', { name: /Go to slide/ });

test('the next screen goes on with the picture last shown, wherever it stands in its list', async () => {
  const first = await render(<AuthImageCarousel />);
  await page.getByRole('button', { name: 'Go to slide 4' }).click();
  await expect.element(shown().nth(3)).toHaveAttribute('data-active');
  expect(localStorage.getItem('velto_auth_carousel_image')).toBe('4.png');
  // Otherwise the dots of both carousels would be found below.
  await first.unmount();

  await render(<AuthImageCarousel images={authImages(4, 1, 2, 5, 3)} />);
  await expect.element(shown().nth(0)).toHaveAttribute('data-active');
});

test('a second press right after the first is ignored, and a picture nobody has starts at the first', async () => {
  localStorage.setItem('velto_auth_carousel_image', 'gone.png');
  const { container } = await render(<AuthImageCarousel />);
  const dots = container.querySelectorAll('button');
  expect(dots[0]?.dataset.active).toBeDefined();
  // Direct clicks follow each other well within the guard time, which awaited ones might outlast.
  dots[2]?.click();
  dots[1]?.click();
  await expect.element(shown().nth(2)).toHaveAttribute('data-active');
});
