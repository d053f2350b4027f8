/*
 * Holds the model of a referral being written and the rules on it: which steps apply, what blocks
 * each step, and how the draft becomes a request body. The draft may keep values from a mode or
 * priority chosen earlier; the builders pick by the current mode, so such leftovers mostly stay
 * out of the body. Validation returns a message or an empty text and is separate from building,
 * which does not check completeness. The vital-sign helpers and the error wording serve the same
 * flow before and after sending.
 */
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { looksLikeEmail } from '#core/kit/words';
import { getFacilityName } from '#core/session/sessionStore';
import { buildTransferPayload, type TransferForm, validateTransfer } from '../case/transfer/transferRules';
import type { DestinationEntry, OutsideFacilityEntry, RoutePreview } from '../services/destinations';
import { type HistoryScope, toHistoryScopePayload } from '../services/historyScope';
import type { ReferralVitals } from '../services/referral';
import { isBlank } from '../shared/joinedText';
import type { DestinationStatus } from './destinationRules';

/**
 * The mode type is derived from these keys. A new key also needs its place in targetOf and
 * placeNameOf, and a decision in visibleComposerSteps, which treats everything but "internal" as
 * leaving the facility.
 */
export const REFERRAL_MODES = [
  { key: 'internal', label: 'This facility' },
  { key: 'facility', label: 'Velto facilities' },
  { key: 'outside', label: 'Outside Velto' },
  { key: 'return', label: 'Return patient' },
] as const;
export type ReferralMode = (typeof REFERRAL_MODES)[number]['key'];

/**
 * The order here is the order of the steps, since visibleComposerSteps only filters.
 */
export const REFERRAL_COMPOSER_STEPS = [
  { key: 'reason', label: 'Patient & reason' },
  { key: 'destination', label: 'Destination' },
  { key: 'share', label: 'Share history' },
  { key: 'transfer', label: 'Transfer' },
  { key: 'review', label: 'Review & send' },
] as const;
export type ComposerStep = (typeof REFERRAL_COMPOSER_STEPS)[number]['key'];

export interface ReferralConsent {
  referral?: boolean;
  /** The patient agrees to the history being shared; true unless set to false. */
  history?: boolean;
  /**
   * Needed as soon as the scope includes anything sensitive; checkShare stops the step without it.
   */
  sensitive?: boolean;
  method?: 'verbal' | 'written' | 'guardian' | 'unable';
}

/** An outside facility that somebody typed in. */
export interface TypedFacility {
  name: string;
  address?: string;
  phone?: string;
  email?: string;
  isOverseas?: boolean;
  saveToDirectory?: boolean;
}

/** A facility that referred the patient and gets them back. */
export interface ReturnTarget {
  facilityId: string;
  name?: string;
  /**
   * Sent as parentReferralId, which ties the return to the earlier referral.
   */
  referralId?: string;
}

/** A referral while it is being written. */
export interface ReferralDraft {
  patientId?: string;
  mode: ReferralMode;
  priority?: string;
  reasonForReferral?: string;
  /** "YYYY-MM-DD" */
  referralDate?: string;
  reasonShort?: string;
  diagnosis?: string;
  clinicalSummary?: string;
  notes?: string;

  fromDepartmentId?: string;
  /**
   * The target facility of an internal referral.
   */
  ownFacilityId?: string;
  facility?: DestinationEntry;
  /**
   * Checked for selectability before the step can be left; while it is unset it blocks nothing.
   */
  facilityStatus?: DestinationStatus;
  route?: RoutePreview;
  adviceOnly?: boolean;
  bypassReasonCode?: string;
  bypassNote?: string;
  returnTarget?: ReturnTarget;
  departmentId?: string;
  clinicianId?: string;
  referringToOwnDept?: boolean;
  /**
   * Wins over outsideTyped wherever both are set: in the name, the overseas flag, the checks and
   * the body.
   */
  outsideEntry?: OutsideFacilityEntry;
  outsideTyped?: TypedFacility;
  outsideDepartment?: string;
  outsideClinician?: string;

  historyScope?: HistoryScope;
  consent?: ReferralConsent;
  /**
   * Kept as raw fields; vitalsSnapshot narrows them when the body is built.
   */
  vitals?: Fields;
  /**
   * Sent only for an emergency that leaves the facility, and otherwise ignored.
   */
  transfer?: TransferForm;
}

/**
 * An internal emergency gets reason, destination and review; an outside emergency gets all five
 * steps.
 */
export function visibleComposerSteps(mode: ReferralMode, priority?: string) {
  const isHere = mode === 'internal';
  return REFERRAL_COMPOSER_STEPS.filter(({ key }) => {
    if (key === 'share') return !isHere;
    return key !== 'transfer' || (!isHere && priority === 'emergency');
  });
}

/**
 * With a directory entry its own flag decides, even if unset, and the typed one is not consulted.
 * The comparison with true turns a missing flag into false.
 */
export const isOverseasReferral = ({ mode, outsideEntry, outsideTyped }: ReferralDraft): boolean =>
  mode === 'outside' && (outsideEntry ? outsideEntry.isOverseas : outsideTyped?.isOverseas) === true;

function checkDestination(draft: ReferralDraft): string {
  const { mode, facilityStatus, outsideTyped, bypassReasonCode } = draft;
  if (mode === 'return' && !draft.returnTarget) return 'Choose the facility to return the patient to.';
  if (mode === 'facility') {
    if (!draft.facility) return 'Please select a facility.';
    // The status message doubles as the validation message, so the user reads the same words as in
    // the list.
    if (facilityStatus && !facilityStatus.selectable) return facilityStatus.message;
  }
  if (mode === 'outside') {
    if (!draft.outsideEntry && isBlank(outsideTyped?.name))
      return 'Choose the facility outside Velto, or enter its name.';
    // An email typed before a directory entry was chosen is not checked, because the body then
    // sends only the entry's id.
    const email = draft.outsideEntry ? '' : asText(outsideTyped?.email).trim();
    // Returning here exempts outside referrals from the department check below, as their
    // department is optional free text.
    return email && !looksLikeEmail(email) ? 'Check the facility’s email address.' : '';
  }
  if (!draft.departmentId) return 'Please select a department.';
  // Somebody who serves the department would otherwise refer the patient to themselves, so a named
  // doctor is required.
  if (mode === 'internal' && draft.referringToOwnDept && !draft.clinicianId)
    return 'You serve this department — choose the specific doctor who should take over.';
  if (mode === 'facility' && draft.route?.reasonRequired && !bypassReasonCode)
    return 'This referral skips a level: choose the reason.';
  if (bypassReasonCode === 'other' && isBlank(draft.bypassNote))
    return 'Explain the reason in the note when choosing "Other".';
  return '';
}

function checkShare({ historyScope: scope, consent }: ReferralDraft): string {
  // A refusal ends the checks, because the scope is then left out of the body and its gaps don't
  // matter.
  if (consent?.history === false) return '';
  if (scope?.includeSensitive?.length && !consent?.sensitive)
    return 'Record the patient’s explicit consent to share the sensitive information, or untick it.';
  // The safety summary doesn't count as a choice: a custom scope with only "safety_summary" leaves
  // zero picked sections and is stopped.
  const picked = scope?.sections?.filter(section => section !== 'safety_summary') ?? [];
  return scope?.preset === 'custom' && picked.length === 0
    ? 'Choose at least one section, or pick “Minimum”.'
    : '';
}

/** The first thing that keeps somebody from leaving a step behind, or an empty text. */
export function validateReferralStep(step: string, draft: ReferralDraft): string {
  switch (step) {
    case 'reason':
      if (!draft.patientId) return 'Patient information is missing.';
      if (isBlank(draft.reasonForReferral)) return 'Please enter the reason for referral.';
      return draft.referralDate ? '' : 'Please select a referral date.';
    case 'destination':
      return checkDestination(draft);
    case 'transfer':
      return validateTransfer(draft.transfer ?? {});
    case 'share':
      return checkShare(draft);
    default:
      return '';
  }
}

/** Only the texts that somebody wrote. */
const written = (fields: Fields): Fields =>
  Object.fromEntries(
    Object.entries(fields)
      .map(([name, value]) => [name, asText(value).trim()])
      .filter(([, text]) => text !== ''),
  );

function consentOf(consent: ReferralConsent | undefined): Fields {
  // Without a consent object the whole patientConsent key is missing, unlike an empty object,
  // which yields agreement given verbally.
  if (!consent) return {};
  const { referral, history, sensitive, method = 'verbal' } = consent;
  // Referral and history are true unless explicitly false, while sensitive is sent only when true,
  // so it is never assumed.
  return {
    patientConsent: {
      referral: referral !== false,
      history: history !== false,
      ...(sensitive && { sensitive: true }),
      method,
    },
  };
}

/** How people call the place that the patient goes to. */
export function placeNameOf({
  mode,
  facility,
  returnTarget,
  outsideEntry,
  outsideTyped,
}: ReferralDraft): string {
  if (mode === 'outside') return outsideEntry?.name ?? outsideTyped?.name ?? '';
  if (mode === 'internal') return getFacilityName() ?? '';
  return asText(mode === 'return' ? returnTarget?.name : facility?.name);
}

function targetOf(draft: ReferralDraft): Fields {
  const { mode, outsideEntry, outsideTyped, returnTarget, bypassReasonCode } = draft;
  if (mode === 'outside') {
    // The two flags are split off because written turns its values into trimmed texts; they are
    // added again below only when true.
    const { isOverseas, saveToDirectory, ...texts } = outsideTyped ?? { name: '' };
    return {
      type: 'external',
      ...(outsideEntry
        ? { externalFacilityId: outsideEntry.id }
        : {
            externalFacility: {
              ...written(texts),
              ...(isOverseas && { isOverseas }),
              ...(saveToDirectory && { saveToDirectory }),
            },
          }),
      ...written({
        referralToDepartment: draft.outsideDepartment,
        referredToClinicianName: draft.outsideClinician,
      }),
    };
  }
  // One id per remaining mode; "outside" has returned above, so the lookup by mode is complete.
  const places = {
    internal: draft.ownFacilityId,
    facility: draft.facility?.id,
    return: returnTarget?.facilityId,
  };
  // Advice requests and bypass reasons belong to this mode only. The check keeps them out when the
  // user switched to another mode after setting them.
  const isFacility = mode === 'facility';
  return {
    type: mode === 'internal' ? 'internal' : 'external',
    referralToFacility: places[mode],
    referralToDepartment: draft.departmentId,
    ...(mode === 'return' && returnTarget?.referralId && { parentReferralId: returnTarget.referralId }),
    ...(draft.clinicianId && { referredToClinicianId: draft.clinicianId }),
    ...(isFacility && draft.adviceOnly && { requestType: 'advice' }),
    ...(isFacility && bypassReasonCode && { bypassReasonCode, ...written({ bypassNote: draft.bypassNote }) }),
  };
}

/** The body of a new referral. */
export function buildReferralPayload(draft: ReferralDraft): Fields {
  // The default covers an undefined priority; the fallback in the body below also covers an empty
  // text.
  const { patientId, mode, priority = 'routine', referralDate, consent, vitals, transfer } = draft;
  const goesOut = mode !== 'internal';
  // Without the patient's agreement nothing of the history goes along.
  const scope = goesOut && consent?.history !== false ? toHistoryScopePayload(draft.historyScope) : undefined;
  // Unlike the history, the vital signs depend neither on the mode nor on the consent.
  const snapshot = vitalsSnapshot(vitals);
  // Conditional spreads leave absent parts out as keys. A referral date, if set, has to be
  // parsable, since toISOString throws a RangeError on an invalid date.
  return {
    patientId,
    ...targetOf(draft),
    reasonForReferral: asText(draft.reasonForReferral).trim(),
    referralDate: referralDate && new Date(referralDate).toISOString(),
    priority: priority || 'routine',
    ...(draft.fromDepartmentId && { referralFromDepartment: draft.fromDepartmentId }),
    ...written({
      reasonShort: draft.reasonShort,
      diagnosis: draft.diagnosis,
      clinicalSummary: draft.clinicalSummary,
      notes: draft.notes,
    }),
    ...(scope && { historyScope: scope }),
    ...(goesOut && consentOf(consent)),
    ...(snapshot && { vitalsSnapshot: snapshot }),
    ...(goesOut && priority === 'emergency' && transfer && { transfer: buildTransferPayload(transfer) }),
  };
}

const VITALS = [
  'systolicBP',
  'diastolicBP',
  'heartRate',
  'temperature',
  'oxygenSaturation',
  'respiratoryRate',
] as const;

/** The vital signs that go with a referral, out of the patient's latest record. */
export function vitalsSnapshot(record: Fields | null | undefined): ReferralVitals | null {
  if (!record) return null;
  // A value may stand in vitalsStatus, either bare or as a record with a "value", or directly on
  // the record. The status comes first and the plain field fills in when it gives null or
  // undefined.
  const status = isRecord(record.vitalsStatus) ? record.vitalsStatus : {};
  const valueIn = (entry: unknown) => (isRecord(entry) ? entry.value : entry);
  const found = VITALS.flatMap(name => {
    // Blank values are removed before the conversion, because Number turns both null and an empty
    // text into 0, which would look like a measurement.
    const value = valueIn(status[name]) ?? record[name];
    return value === undefined || value === null || value === '' ? [] : [[name, Number(value)] as const];
  });
  // Texts that are not numbers became NaN and are dropped here.
  const values = Object.fromEntries(found.filter(([, value]) => Number.isFinite(value)));
  const unit =
    asText(isRecord(status.temperature) ? status.temperature.unit : '') || asText(record.temperatureUnit);
  // The unit goes along only with a temperature. A record without any usable value still gives an
  // object with a time, so null means that there was no record at all.
  return {
    ...values,
    ...(values.temperature !== undefined && unit && { temperatureUnit: unit }),
    recordedAt: asText(record.recordedAt) || timeNow().toISOString(),
  };
}

/** "BP 120/80 · HR 88 · Temp 37.2°C · SpO₂ 97% · RR 18", or null without any value. */
export function vitalsSummaryLine(vitals: ReferralVitals | null | undefined): string | null {
  if (!vitals) return null;
  const { systolicBP, diastolicBP, heartRate, temperature, oxygenSaturation, respiratoryRate } = vitals;
  // A unit containing an "f" in either case is shown as Fahrenheit; anything else, including a
  // missing unit, as Celsius. The number itself is not converted.
  const sign = /f/i.test(vitals.temperatureUnit ?? '') ? '°F' : '°C';
  // Pressure needs both values, so 120 without a diastolic value gives no part. Comparing with
  // undefined keeps a measured 0.
  const parts = [
    systolicBP !== undefined && diastolicBP !== undefined && `BP ${systolicBP}/${diastolicBP}`,
    heartRate !== undefined && `HR ${heartRate}`,
    temperature !== undefined && `Temp ${temperature}${sign}`,
    oxygenSaturation !== undefined && `SpO₂ ${oxygenSaturation}%`,
    respiratoryRate !== undefined && `RR ${respiratoryRate}`,
  ].filter(Boolean);
  return parts.length > 0 ? parts.join(' · ') : null;
}

const CREATE_FAILED = 'Failed to create referral. Please try again.';

/** Why a referral was not taken; the rules of the way have words of their own. */
export function referralCreateErrorMessage(error: unknown): string {
  if (!isRecord(error)) return CREATE_FAILED;
  // The server's answer is looked for on the error itself first, then on its response; anything
  // that is not a record counts as empty.
  const answer = error.data ?? (isRecord(error.response) ? error.response.data : undefined);
  const body = isRecord(answer) ? answer : {};
  // The code may stand at the top of the answer or inside its "error" record.
  const code = body.code ?? (isRecord(body.error) ? body.error.code : undefined);
  const message = asText(body.message);
  // For the two routing codes the server's own message comes first and the fixed sentence fills in
  // when it is empty. Other codes use the error's message, not the one in the answer.
  if (code === 'ROUTING_BLOCKED') return message || 'Referrals to this facility are not allowed.';
  if (code === 'BYPASS_REASON_REQUIRED') return message || 'This referral skips a level: choose the reason.';
  return asText(error.message) || CREATE_FAILED;
}
