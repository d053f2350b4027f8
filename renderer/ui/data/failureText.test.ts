import { expect, test } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import { failureText } from './failureText';

const failed = (reason: string) => `Failed to collect sample: ${reason || 'Unknown error'}`;

test.each([
  [
    new ApiError('x', { data: { message: 'The tube is broken' } }),
    'Failed to collect sample: The tube is broken',
  ],
  [new ApiError(''), 'Failed to collect sample: Unknown error'],
  [new Error('Scan a barcode first.'), 'Scan a barcode first.'],
  [new ApiError('This has changed meanwhile.', { code: 'CHANGED_MEANWHILE' }), 'This has changed meanwhile.'],
])('the screen words only what the server refused', (failure, text) => {
  expect(failureText(failure, failed)).toBe(text);
});
