/*
 * Checks that labOrderOf gives one shape to orders that servers spell differently, and that
 * orderedTestNames makes readable names of the result. Each case feeds in a raw answer and
 * compares what screens would get.
 */
import { expect, test } from 'vitest';
import { labOrderOf, orderedTestNames } from './labOrder';

/**
 * Keyed in capitals, because orderedTestNames uppercases a code before looking it up: a bare 'fbc'
 * finds its name here.
 */
const NAMES = { FBC: 'Full blood count' };

test.each([
  { tests: [{ _id: 't1', testCode: 'FBC', testName: 'Full blood count' }] },
  { tests: [{ code: 'FBC' }] },
  { tests: ['fbc'] },
  { tests: 'Full blood count' },
  { testNames: ['Full blood count'] },
  { tests: [], testName: 'Full blood count' },
  { code: { coding: [{ display: 'Full blood count' }] } },
])('the ordered tests read alike under every name: %j', sent => {
  expect(orderedTestNames(labOrderOf(sent), NAMES)).toEqual(['Full blood count']);
});

test('whose it is and who asked are found wherever servers put them; an identifier is no name', () => {
  // Eight hex digits, a hyphen and 27 more characters fit isIdentifier, so nameIn passes over this
  // text: requester stays empty while requesterId keeps it.
  const id = '3f0e9a52-6c1d-4a77-9d55-0a1b2c3d4e5f';
  const inPatient = { patient: { _id: 'p1', firstName: 'Anna', lastName: 'Kuman', mrn: 'MRN000043' } };
  expect(labOrderOf({ ...inPatient, requestedBy: id })).toMatchObject({
    patientId: 'p1',
    patient: { name: 'Anna Kuman', mrn: 'MRN000043' },
    requester: '',
    requesterId: id,
  });
  const flat = {
    patientName: 'Anna Kuman',
    patientId: 'p1',
    patientMrn: 'MRN000043',
    doctorName: 'Daniel Okuk',
  };
  expect(labOrderOf(flat)).toMatchObject({
    patientId: 'p1',
    patient: { name: 'Anna Kuman', mrn: 'MRN000043' },
    requester: 'Daniel Okuk',
  });
});

test('states come in one spelling, and what waits on this device stays marked', () => {
  const [order] = labOrderOf.list({ data: { labOrders: [{ status: 'Sample Collected', _isLocal: true }] } });
  expect(order).toMatchObject({ status: 'sample_collected', approvalStatus: '', _isLocal: true });
});
