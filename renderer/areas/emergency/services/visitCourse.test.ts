/*
 * Sends one filled-in departure through departureBody and reads the result with courseOfVisit, so
 * codes that the one writes and the other can't find would show up here.
 */
import { expect, test } from 'vitest';
import { departureBody, EMPTY_DEPARTURE } from './departureRules';
import { courseOfVisit } from './visitCourse';

test('what was written down as somebody left the emergency department is read at their next visit', () => {
  // The notes are taken out because courseOfVisit reads them from the visit as dischargeNotes, not
  // under the name that the departure gives them.
  const { notes, ...left } = departureBody({
    ...EMPTY_DEPARTURE,
    outcome: 'discharge',
    disposition: 'home',
    conditionAtDisposition: 'improved',
    disciplineSeen: ['surgical', 'emergency'],
    finalDiagnosis: 'Fracture of the forearm',
    diagnosisCategory: 'trauma',
    traumaType: 'fracture',
    traumaSite: 'upper_limb',
    traumaMechanism: 'domestic_assault',
    familyViolence: true,
    losReasons: ['delay_radiologic'],
    notes: 'Wound closed with 4 stitches',
    dischargeInstructions: 'Stitches out in 7 days',
  });
  const came = {
    modeOfArrival: 'Boat',
    referralFacility: 'Boera Aid Post',
    indicationsForReferral: ['Surgery'],
  };
  const facts = courseOfVisit({ ...left, dischargeNotes: notes, presentationDetails: came });
  // Rows without a text are dropped before comparing: 'Presented' and 'Registered for' are
  // returned too, but this visit has neither a time of presentation nor notes of its registration.
  // The order of the rows counts as well.
  expect(facts.filter(([, text]) => text)).toEqual([
    ['Came by', 'Boat'],
    ['Referred by', 'Boera Aid Post'],
    ['Referred for', 'Surgery'],
    ['Seen by', 'Surgery · Emergency'],
    ['Final diagnosis', 'Fracture of the forearm'],
    ['Found', 'Trauma · Closed / Compound Fracture · Upper Limb · Domestic Assault'],
    ['Family violence', 'Yes'],
    ['Left', 'Discharged · Home · Improved'],
    ['Why it took over 12 hours', 'Delay in performing radiologic processes'],
    ['Notes on leaving', 'Wound closed with 4 stitches'],
    ['Discharge instructions', 'Stitches out in 7 days'],
  ]);
});
