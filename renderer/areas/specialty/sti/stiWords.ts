/*
 * Turns STI records into the words, choices and request bodies that the clinic's screens need. The
 * functions are pure: they read a record, catalogue or form values and return new text or objects.
 * Lookups prefer the catalogue's label and fall back on the code, so an unknown code still shows.
 * entriesOf and diagnosesOf convert diagnoses to form entries and back, and reviewRules decides
 * what a review asks, which reviewBody then uses to clear the rest before saving.
 */
import { RISK_LEVELS } from '#areas/departments/vocabulary';
import { counted } from '#core/display/counts';
import { asText, type Fields, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type {
  StiBooking,
  StiCatalogue,
  StiDiagnosis,
  StiEpisode,
  StiPatientRecord,
  StiVisit,
} from '../services/stiRecords';
import { humanizeKey } from '../shared/clinicHelpers';
import { STI_STAGE_RISK } from '../shared/stiClinic';

/**
 * Pairs a label with the colour of the stage's risk level, so a change in STI_STAGE_RISK recolours
 * the badge without an edit here.
 */
const stage = (code: string, label: string) => [label, RISK_LEVELS.color(STI_STAGE_RISK[code])] as const;

export const STI_VISIT_STAGES = vocabulary({
  registered: stage('registered', 'Registered'),
  education: stage('education', 'Education / PICT'),
  assessed: stage('assessed', 'Vitals done'),
  interview: stage('interview', 'Interview & tests'),
  awaiting_results: stage('awaiting_results', 'Awaiting results'),
  treated: stage('treated', 'Treated'),
  review: stage('review', 'Review'),
  reviewed: stage('reviewed', 'Reviewed'),
});

export const STI_RESULT_SOURCES = vocabulary({
  lis: ['from lab'],
  poc: ['rapid test here'],
  manual: ['written in'],
});

const labelIn = (options: readonly { value: string; label: string }[], code: string) =>
  options.find(({ value }) => value === code)?.label;

/** As the clinic's catalogue words it, where it does. */
export const stageLabel = ({ stages }: StiCatalogue, code: string): string =>
  labelIn(stages, code) || humanizeKey(code);

/**
 * Falls back on the raw code, unlike stageLabel, which makes it readable first. The || also
 * replaces an empty label.
 */
export const syndromeLabel = ({ syndromes }: StiCatalogue, code: string): string =>
  syndromes.find(({ value }) => value === code)?.label || code;

export const openEpisode = ({ episodes }: StiPatientRecord): StiEpisode | undefined =>
  episodes.find(({ status }) => status === 'open');

/** The chosen visit; without one, the last of the open episode that counts. */
export function shownVisit(
  record: StiPatientRecord,
  chosen: string,
): { visit: StiVisit; episode: StiEpisode } | undefined {
  // Looks through closed episodes and voided visits as well, so anything chosen by id can be
  // opened. An id that matches nothing falls through to the default below.
  for (const episode of record.episodes) {
    const visit = episode.visits.find(({ _id }) => _id === chosen);
    if (visit) return { visit, episode };
  }
  const episode = openEpisode(record);
  // Last means last in the order of the list; dates are not compared.
  const visit = episode?.visits.findLast(({ voided }) => !voided);
  return visit && episode && { visit, episode };
}

/** "Female · Symptoms (Antenatal clinic) · Syphilis · likely re-infection" */
export function episodeSummary(episode: StiEpisode, catalogue: StiCatalogue): string {
  const { sexRecorded, reasonForVisit, referredFrom, visits, reinfectionOfEpisodeId } = episode;
  const labels = catalogue.sexLabels as Readonly<Record<string, string>>;
  const codes = visits.filter(({ voided }) => !voided).flatMap(({ diagnoses }) => diagnoses);
  // The Set names a syndrome once however many visits repeat it, in the order of first appearance.
  const syndromes = [...new Set(codes.map(({ syndrome }) => syndrome))];
  // An empty referredFrom makes this an empty string, so it can be appended to the reason without
  // leaving stray brackets.
  const from = referredFrom && ` (${labelIn(catalogue.referredFrom, referredFrom) || referredFrom})`;
  return [
    labels[sexRecorded] || sexRecorded,
    humanizeKey(reasonForVisit) + from,
    syndromes.map(code => syndromeLabel(catalogue, code)).join(', '),
    reinfectionOfEpisodeId && 'likely re-infection',
  ]
    .filter(Boolean)
    .join(' · ');
}

/** "dose 2 of 3 on 7 Jan 2026" */
export const doseText = ({ notes, due }: StiBooking) => {
  // "STI dose 2 of 3: late" gives "dose 2 of 3". Notes of another form do not match, and the empty
  // array then leaves number undefined, so the whole note is shown.
  const [, number] = /^STI (dose \d+ of \d+)/.exec(notes) ?? [];
  return `${number ?? notes} on ${formatDay(due)}`;
};

/** What becomes of the doses that are still due when an episode is closed. */
export function dosesAtClose(outcome: string, doses: readonly StiBooking[]): string {
  // Without an outcome nothing can be said about the doses yet, so a form can call this before a
  // choice is made.
  if (!outcome || doses.length === 0) return '';
  const named = doses.map(doseText).join(', ');
  const some = counted(doses.length, 'dose');
  // Death is the one outcome whose text announces a cancellation. A discharge says that the doses
  // stay, and any other outcome adds the reminder to have them given.
  if (outcome === 'died')
    return `The ${doses.length} remaining ${doses.length === 1 ? 'dose' : 'doses'} (${named}) will be cancelled.`;
  const stays = `${some} still due (${named}) stay on the Doses list`;
  if (outcome === 'resolved_discharged') return `${stays}.`;
  return `${stays}: make sure they are given, here or by the receiving team. They are written into the closing note.`;
}

/** What became of HIV testing at a visit; a session that was only begun is no test. */
export function hctText(sessions: StiVisit['hct']): string {
  if (sessions.length === 0) return 'Not done at this visit';
  // The order of these checks is the ranking over all sessions: a final result beats a known
  // positive, which beats a refusal. One declined and one negative session therefore read as done.
  if (sessions.some(({ finalResult }) => finalResult)) return 'Done at this visit';
  if (sessions.some(({ knownPositive }) => knownPositive)) return 'Known positive';
  return sessions.some(({ testingDeclined }) => testingDeclined) ? 'Declined' : 'Begun, no result yet';
}

/** "2 lab results came back · 1 to check" */
export function summariseLabSync(answer: Partial<Fields>): string {
  // A missing list counts as empty, so an answer of {} leads to the sentence about no new results.
  const [updated, toCheck] = [answer.updated, answer.needsReview].map(list => listOf(list).length) as [
    number,
    number,
  ];
  const parts = [
    updated > 0 && `${counted(updated, 'lab result')} came back`,
    toCheck > 0 && `${toCheck} to check`,
  ].filter(Boolean);
  return parts.join(' · ') || 'No new results from the laboratory yet.';
}

export { prescribedLines } from '../shared/prescribedLines';

/** Drawn for whom a stage is known, or whose syphilis has none: then it is treated as a late one. */
export const syphilisStageOf = ({ syphilisStage, diagnoses }: StiVisit): string =>
  syphilisStage || (diagnoses.some(({ syndrome }) => syndrome.includes('SYPHILIS')) ? 'late_latent' : '');

/** What somebody ticks of a syndrome. */
export interface SyndromeEntry {
  regimenCode: string;
  otherText: string;
}
export type SyndromeEntries = Readonly<Record<string, SyndromeEntry>>;

/**
 * Keyed by syndrome, so if one occurs twice the later diagnosis replaces the earlier.
 */
export const entriesOf = (diagnoses: readonly StiDiagnosis[]): SyndromeEntries =>
  Object.fromEntries(
    diagnoses.map(({ syndrome, regimenCode, otherText }) => [syndrome, { regimenCode, otherText }]),
  );

/**
 * Empty strings from the form become null on the way out. The extra fields are spread last and go
 * onto every diagnosis, where they win over a field of the same name.
 */
export const diagnosesOf = (entries: SyndromeEntries, more: object = {}) =>
  Object.entries(entries).map(([syndrome, { regimenCode, otherText }]) => ({
    syndrome,
    regimenCode: regimenCode || null,
    otherText: otherText || null,
    ...more,
  }));

/** Nobody without symptoms has a syndrome, and the other way round. */
export const isExcluded = (code: string, entries: SyndromeEntries): boolean =>
  code === 'ASYMPTOMATIC'
    ? Object.keys(entries).some(each => each !== 'ASYMPTOMATIC')
    : 'ASYMPTOMATIC' in entries;

/** What a person booked for a review is called in the list. */
export const reviewText = ({ notes, due }: StiBooking): string =>
  `${notes.replace(/^STI clinician review /, '')}, ${formatDay(due)}`;

/**
 * The values are unknown because they come straight from a form, so the rules compare them with
 * fixed words and assume no type.
 */
interface ReviewAnswers {
  reviewAssessment?: unknown;
  complicationType?: unknown;
}

/** What a review asks for depends on what somebody has just chosen. */
export function reviewRules({ reviewAssessment, complicationType }: ReviewAnswers, sex: string) {
  // A client of any sex but "M", even an unrecorded one, is offered obgyn when the review is
  // persistent or a complication. Persistent gives a man emergency and other; a complication gives
  // a woman all three; infertility adds obgyn for a man too.
  const isComplication = reviewAssessment === 'complication';
  const isInfertile = isComplication && complicationType === 'infertility';
  const isPersistent = reviewAssessment === 'persistent';
  const hint = isPersistent
    ? 'Persistence: continue treatment for another ten days and repeat the check; if still not resolved, refer (O&G for female clients; male clients: book the HEO review or refer to Emergency).'
    : isInfertile
      ? 'Infertility: treat both partners, couple counselling and fertility counselling to the couple. Refer to O&G if other issues are found; otherwise discharge.'
      : reviewAssessment === 'reinfection'
        ? 'Re-infection: couple counselling and re-treat both partners.'
        : '';
  return {
    isComplication,
    isInfertile,
    isResolved: reviewAssessment === 'resolved',
    asksCouple: reviewAssessment === 'reinfection' || isInfertile,
    asksDate: Boolean(reviewAssessment) && reviewAssessment !== 'resolved',
    asksDiagnosis: ['reinfection', 'complication', 'new_diagnosis', 'persistent'].includes(
      asText(reviewAssessment),
    ),
    referrals:
      isPersistent || isComplication
        ? [
            ...(sex !== 'M' || isInfertile ? (['obgyn'] as const) : []),
            ...(isComplication || sex === 'M' ? (['emergency'] as const) : []),
            'other' as const,
          ]
        : [],
    hint,
  };
}

/** A review's answers as they are saved: what its assessment does not ask for is cleared. */
export function reviewBody(values: Readonly<Record<string, unknown>>, keepOpen: boolean) {
  // The sex affects the referrals alone, which are not used here, so an empty one does no harm.
  const { isResolved, isComplication, isInfertile } = reviewRules(values, '');
  // The overrides must follow the spread, or the form's old values would win. For fertility
  // counselling ?? keeps an answer of false, which || would turn into null; for the date and the
  // type || is wanted, as it turns an empty string into null.
  return {
    fields: {
      ...values,
      reviewDate: isResolved ? null : values.reviewDate || null,
      complicationType: isComplication ? values.complicationType || null : null,
      fertilityCounselling: isInfertile ? (values.fertilityCounselling ?? null) : null,
    },
    // Only who is well again leaves with it.
    ...(isResolved && { closeEpisode: !keepOpen }),
  };
}
