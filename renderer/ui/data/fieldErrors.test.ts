/*
 * Feeds fieldErrorsOf the shapes in which a refusal can name fields, and checks which texts land
 * at a field and whether anything is left over.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import { fieldErrorsOf } from './fieldErrors';

/**
 * Only these names count as fields: 'The ward is closed' begins with none of them, so it sets rest
 * to true.
 */
const fields = ['phone', 'reason', 'date'];

test.each([
  [{ errors: { phone: ['Too short', 'Digits only'] } }, { phone: 'Too short. Digits only' }, false],
  [{ errors: [{ path: 'date', msg: 'Has passed' }, 'The ward is closed'] }, { date: 'Has passed' }, true],
  [{ errors: [{ property: 'date', constraints: { isDate: 'Is no date' } }] }, { date: 'Is no date' }, false],
  [
    { message: ['reason must be longer than 5 characters'] },
    { reason: 'Must be longer than 5 characters' },
    false,
  ],
  [{ message: 'The doctor is taken' }, {}, true],
  [{}, {}, true],
])('%j lands at its fields', (data, errors, rest) => {
  expect(fieldErrorsOf(new ApiError('Refused', { status: 422, data }), fields)).toEqual({ errors, rest });
});
