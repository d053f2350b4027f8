import { expect, test } from 'vitest';
import { departureBody, EMPTY_DEPARTURE } from './departureRules';
import { courseOfVisit } from './visitCourse';

test('what was written down as somebody left the emergency department is read at their next visit', () => {
  const { notes, ...left } = departureBody({
    ...EMPTY_DEPARTURE,
    outcome: 'discharge',
    disposition: 'home',
    conditionAtDisposition: 'improved',
    notes: 'Wound closed with 4 stitches',
    dischargeInstructions: 'Stitches out in 7 days',
  });
  const came = {
    modeOfArrival: 'Boat',
    referralFacility: 'Boera Aid Post',
    indicationsForReferral: ['Surgery'],
  };
  const facts = courseOfVisit({ ...left, dischargeNotes: notes, presentationDetails: came });
  expect(facts.filter(([, text]) => text)).toEqual([
    ['Came by', 'Boat'],
    ['Referred by', 'Boera Aid Post'],
    ['Referred for', 'Surgery'],
    ['Left', 'Discharged · Home · Improved'],
    ['Notes on leaving', 'Wound closed with 4 stitches'],
    ['Discharge instructions', 'Stitches out in 7 days'],
  ]);
});
