/*
 * Checks the words shown for a service's token and reachability, mostly at the limits where they
 * change.
 */
import { expect, test } from 'vitest';
import { expiryText, expiryWarning, reachabilityText, serviceConnectionOf } from './connectionRules';

/**
 * Builds a service through the real reader, with a token and an expiry but no daysLeft, so that
 * each test adds only the field it is about.
 */
const service = (fields: object) =>
  serviceConnectionOf({
    key: 'pacs',
    tokenMasked: 'abc…9',
    tokenExp: '2027-01-30',
    reachable: true,
    ...fields,
  });

// 30 is the last day with a warning and 31 the first without one; 0 already counts as expired.
test.each([
  [30, '⚠ Expiring in 30d', /in 30 days/],
  [31, '✓ 31d remaining', /^$/],
  [0, '⚠ Expired', /VELTO_BACKEND_SERVICE_TOKEN and restart/],
])('a token with %i days left reads %s', (daysLeft, text, warning) => {
  expect(expiryText(service({ daysLeft })).text).toBe(text);
  expect(expiryWarning(service({ daysLeft }))).toMatch(warning);
});

test('the laboratory has a second place for its token', () => {
  expect(expiryWarning(service({ key: 'velto-lis', daysLeft: -1 }))).toContain(
    'VELTO_BACKEND_SERVICE_TOKEN → LIS_SERVICE_TOKEN and restart the server.',
  );
});

// Missing values leave a gap or a dash: no latency gives no number, and unknown days do not turn
// into 0, which would read as expired.
test('what is not known is not made up', () => {
  expect(reachabilityText(service({}))).toBe('✓ Reachable');
  expect(reachabilityText(service({ latencyMs: 12 }))).toBe('✓ Reachable · 12ms');
  expect(expiryText(service({ tokenMasked: 'Not configured' })).text).toBe('No token set');
  expect(expiryText(service({ tokenExp: '' })).text).toBe('No expiry claim');
  expect(expiryText(service({})).text).toBe('✓ —d remaining');
});
