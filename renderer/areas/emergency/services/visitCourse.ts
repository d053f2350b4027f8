/*
 * Turns a stored visit into labelled lines on how somebody came, what was found and how they left.
 * courseOfVisit takes two nested records out of the visit, words their codes by the department's
 * lists and joins what belongs together into one text. Each row is returned in a fixed order even
 * when its text is empty, so leaving out the empty ones is up to the caller.
 */
import { asText, entriesIn, type Fields, inside } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import {
  type Choice,
  CONDITIONS_AT_DISPOSITION,
  DISCIPLINES,
  DISPOSITIONS,
  ED_DIAGNOSIS_CATEGORIES,
  ED_SYNDROMES,
  LOS_REASONS,
  TRAUMA_MECHANISMS,
  TRAUMA_SITES,
  TRAUMA_TYPES,
} from './departureWords';
import { meantFor } from './emergencyVisit';

/**
 * Lists and single values may be mixed, as one level is flattened; empty ones go before joining,
 * so ['Surgery', 'Emergency'] and '' give 'Surgery · Emergency' without a dangling dot.
 */
const said = (...values: unknown[]): string => values.flat().map(asText).filter(Boolean).join(' · ');
/**
 * A code that the list doesn't have comes back as it is, so an unfamiliar value is still shown.
 */
const labelIn = (choices: readonly Choice[], code: unknown) =>
  choices.find(({ value }) => value === code)?.label ?? code;
const labelsIn = (choices: readonly Choice[], codes: unknown) =>
  entriesIn(codes).map(code => labelIn(choices, code));
/**
 * The cast satisfies the type checker alone; nothing is checked here at run time.
 */
const at = (moment: unknown) => formatDateTime(moment as DateValue, 'short', '');

/** What somebody had, as the department counts it; of an injury how, where and what. */
const foundAs = ({ diagnosisCategory, syndrome, ...left }: Fields): string =>
  said(
    labelIn(ED_DIAGNOSIS_CATEGORIES, diagnosisCategory),
    labelIn(ED_SYNDROMES[asText(diagnosisCategory)] ?? [], syndrome),
    labelIn(TRAUMA_TYPES, left.traumaType),
    labelIn(TRAUMA_SITES, left.traumaSite),
    labelIn(TRAUMA_MECHANISMS, left.traumaMechanism),
  );

/** How somebody came to the emergency department and how they left it, for whoever sees them later. */
export function courseOfVisit(visit: Fields): [label: string, text: string][] {
  const came = inside(visit.presentationDetails);
  const left = inside(visit.dispositionDetails);
  // The final diagnosis is left empty where it equals the visit's own diagnosis, so the same words
  // don't stand there twice.
  return [
    ['Came by', said(came.modeOfArrival, came.visitationType === 'review' ? 'Review' : '')],
    ['Registered for', meantFor(visit)],
    ['Presented', at(came.presentationDateTime)],
    ['Referred by', said(came.referringPersonType, came.referralFacility, at(came.referralDateTime))],
    ['Referred for', said(came.indicationsForReferral)],
    ['Seen by', said(labelsIn(DISCIPLINES, left.disciplineSeen), at(left.dateTimeSeen))],
    ['Final diagnosis', left.finalDiagnosis === visit.diagnosis ? '' : said(left.finalDiagnosis)],
    ['Found', foundAs(left)],
    ['Family violence', left.familyViolence === true ? 'Yes' : ''],
    [
      'Left',
      said(
        // The general form of a discharge sends whole sentences.
        /^[a-z_]+$/.test(asText(visit.outcome)) ? inWords(visit.outcome) : visit.outcome,
        labelIn(DISPOSITIONS, left.disposition),
        labelIn(CONDITIONS_AT_DISPOSITION, left.conditionAtDisposition),
        left.doa === true ? 'Dead on arrival' : '',
      ),
    ],
    ['Why it took over 12 hours', said(labelsIn(LOS_REASONS, left.losReasons))],
    ['Notes on leaving', said(visit.dischargeNotes)],
    ['Discharge instructions', said(visit.dischargeInstructions)],
  ];
}
