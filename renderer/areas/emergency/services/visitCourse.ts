import { asText, type Fields, inside } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { type Choice, CONDITIONS_AT_DISPOSITION, DISPOSITIONS } from './departureWords';

const said = (...values: unknown[]): string => values.flat().map(asText).filter(Boolean).join(' · ');
const labelIn = (choices: readonly Choice[], code: unknown) =>
  choices.find(({ value }) => value === code)?.label ?? code;

/** How somebody came to the emergency department and how they left it, for whoever sees them later. */
export function courseOfVisit(visit: Fields): [label: string, text: string][] {
  const came = inside(visit.presentationDetails);
  const left = inside(visit.dispositionDetails);
  return [
    ['Came by', said(came.modeOfArrival)],
    ['Referred by', said(came.referringPersonType, came.referralFacility)],
    ['Referred for', said(came.indicationsForReferral)],
    [
      'Left',
      said(
        // The general form of a discharge sends whole sentences.
        /^[a-z_]+$/.test(asText(visit.outcome)) ? inWords(visit.outcome) : visit.outcome,
        labelIn(DISPOSITIONS, left.disposition),
        labelIn(CONDITIONS_AT_DISPOSITION, left.conditionAtDisposition),
      ),
    ],
    ['Notes on leaving', said(visit.dischargeNotes)],
    ['Discharge instructions', said(visit.dischargeInstructions)],
  ];
}
