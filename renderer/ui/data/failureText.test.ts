/*
 * Checks that failureText puts the screen's sentence around a server's reason alone, and leaves
 * errors that are whole sentences already as they are.
 */
import { expect, test } from 'vitest';
import { ApiError, inOtherWords } from '#core/http/ApiError';
import { failureText } from './failureText';

const failed = (reason: string) => `Failed to collect sample: ${reason || 'Unknown error'}`;

/**
 * An ApiError like those in the first two rows, yet its text comes back bare: a colleague's change
 * is no reason to be worded.
 */
const changed = new ApiError('This has changed meanwhile.', { code: 'CHANGED_MEANWHILE' });

test.each([
  [
    new ApiError('x', { data: { message: 'The tube is broken' } }),
    'Failed to collect sample: The tube is broken',
  ],
  [new ApiError(''), 'Failed to collect sample: Unknown error'],
  [new Error('Scan a barcode first.'), 'Scan a barcode first.'],
  [changed, 'This has changed meanwhile.'],
  // Also where a screen has put it in words of its own.
  [inOtherWords(changed, 'Not sent: Ann has changed it.'), 'Not sent: Ann has changed it.'],
])('the screen words only what the server refused', (failure, text) => {
  expect(failureText(failure, failed)).toBe(text);
});
