import { expect, test } from 'vitest';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import {
  consultantsOf,
  formRowsOf,
  pendingByDepartment,
  responseOf,
  sortRequests,
} from './consultationRules';
import { requestAge } from './requestAge';

const requests = [
  { departmentId: 'd1', urgency: 'emergency' },
  { department: { _id: 'd1', specialtyCode: 'ENT' }, status: 'ACCEPTED' },
  { departmentId: 'd2', status: 'pending', urgency: 'urgent' },
];

test('the counts of the tabs follow the other filters and not the tab', () => {
  const { tabs, rows } = sortRequests(requests, { departmentId: 'd1', urgency: '', tab: 'accepted' });
  expect(tabs.map(({ value, count }) => [value, count]).slice(0, 4)).toEqual([
    ['all', 2],
    ['pending', 1],
    ['under_review', null],
    ['accepted', 1],
  ]);
  expect(rows).toEqual([requests[1]]);
  expect(pendingByDepartment(requests)).toEqual({ d1: 1, d2: 1 });
});

test('a consultant is named by the account, and nobody without one is offered', () => {
  const staff = [
    { _id: 's1', userId: 'u1', name: 'Daniel Okuk', role: 'Doctor' },
    { _id: 's2', name: 'No Account', role: 'Doctor' },
    { _id: 's3', userId: 'u3', name: 'Anna Wari', role: 'Nurse' },
  ].map(staffMemberOf);
  expect(consultantsOf(staff)).toEqual([{ value: 'u1', label: 'Daniel Okuk — Doctor' }]);
});

test('forms go to whom they were given; a refusal names nobody', () => {
  const request = { departmentName: 'Cardiology', requestingDoctorId: 'u9' };
  const forms = formRowsOf(request).map(form => ({ ...form, assignee: 'requesting' as const }));
  const review = { decision: 'accept' as const, consultantId: 'u1', notes: ' Seen ', reason: 'Full', forms };
  expect(responseOf(review, request)).toEqual({
    acceptanceDecision: true,
    consultantReport: 'Seen',
    consultantId: 'u1',
    formAssignments: [
      {
        formCode: 'CARDIAC_ASSESSMENT',
        formName: 'Cardiac Assessment',
        required: true,
        assignedToId: 'u9',
      },
    ],
  });
  expect(responseOf({ ...review, decision: 'decline' }, request)).toEqual({
    acceptanceDecision: false,
    consultantReport: 'Full',
    declineReason: 'Full',
  });
  expect(formRowsOf(request, [{ formCode: 'CARDIAC_ASSESSMENT' }])).toHaveLength(1);
  expect(formRowsOf(request, [{ formCode: 'ENT_ASSESSMENT' }])).toEqual([]);
});

test.each([
  [-1, 'Just now'],
  [59, '59 min ago'],
  [60, '1h ago'],
  [47 * 60, '1d ago'],
])('%i minutes are %s', (minutes, text) => {
  const now = Date.parse('2026-12-31T12:00:00Z');
  expect(requestAge(new Date(now - minutes * 60_000).toISOString(), now)).toBe(text);
});
