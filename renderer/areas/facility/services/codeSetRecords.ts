import { asNumber, asText, expectList, expectRecord, type Fields, isRecord, listOf } from '#core/kit/answers';
import { code, flag, many, number, type RecordBy, recordReader, text } from '#core/kit/records';

/** Answers of code sets come with one wrapper, with two, or with none. */
export function unwrapCodeSetAnswer(answer: unknown): unknown {
  const inner = isRecord(answer) && answer.data !== undefined && answer.data !== null ? answer.data : answer;
  return isRecord(inner) && 'data' in inner && !('items' in inner) ? inner.data : inner;
}

/** One version of a list of diagnosis codes. */
export const codeSet = recordReader('codeSet', {
  /** Shared by all versions of the list. */
  key: text('key'),
  name: text('name'),
  description: text('description'),
  version: text('version'),
  status: code('status'), // draft, active, retired
  codeSystem: text('codeSystem'),
  scope: text('scope'),
  countryCode: text('countryCode'),
  /** The list from which all others are reached. */
  isHub: flag('isHub'),
  isSystemManaged: flag('isSystemManaged'),
});
export type CodeSetRecord = RecordBy<typeof codeSet>;

/** First and last code of each stretch. */
export type CodeRanges = readonly (readonly [string, string])[];

/** "A15–A19, B90" */
export const formatCodeRanges = (ranges: CodeRanges | null | undefined): string =>
  (ranges ?? []).map(([from, to]) => (from === to ? from : `${from}–${to}`)).join(', ');

const rangeText = ({ range, ranges }: Fields): string => {
  const given = range ?? ranges;
  if (!Array.isArray(given)) return asText(given);
  return formatCodeRanges(
    given.map(pair =>
      Array.isArray(pair) ? [asText(pair[0]), asText(pair[1] ?? pair[0])] : [asText(pair), asText(pair)],
    ),
  );
};

export const codeSetEntry = recordReader('entry', {
  code: text('code'),
  display: text('display', 'name'),
  /** As it stands in the printed list. */
  printedCode: text('printedCode', 'code'),
  section: text('section'),
  subsection: text('subsection'),
  range: rangeText,
  secondaryCode: text('secondaryCode'),
  secondaryRule: text('secondaryRule'),
  isSecondaryOnly: flag('isSecondaryOnly'),
  reviewStatus: code('reviewStatus'),
  sourceRef: text('sourceRef'),
  notes: text('notes'),
  sortOrder: number('sortOrder'),
});
export type CodeSetEntry = RecordBy<typeof codeSetEntry>;

/** A word under which clinicians find a code. */
export const codeSetIndexTerm = recordReader('term', {
  term: text('term'),
  code: text('code'),
  secondaryCode: text('secondaryCode'),
  reviewStatus: code('reviewStatus'),
  sourceRef: text('sourceRef'),
  notes: text('notes'),
});
export type CodeSetIndexTerm = RecordBy<typeof codeSetIndexTerm>;

/** What a code of one list becomes in another. */
export const crosswalk = recordReader('crosswalk', {
  fromCode: text('fromCode', 'sourceCode', 'from.code', 'source.code'),
  fromDisplay: text('fromDisplay', 'sourceDisplay', 'from.display', 'source.display'),
  toCode: text('toCode', 'targetCode', 'to.code', 'target.code'),
  toDisplay: text('toDisplay', 'targetDisplay', 'to.display', 'target.display'),
  matchKind: code('matchKind', 'match'),
  origin: code('origin'),
  reviewStatus: code('reviewStatus'), // approved, pending_review, rejected
  notes: text('notes'),
  reviewedByName: text('reviewedByName', 'reviewedBy.name'),
});
export type CrosswalkRecord = RecordBy<typeof crosswalk>;

/** One list in a facility's settings, or in those that a country gives its facilities. */
export interface CodeSetSettingRow {
  codeSetKey: string;
  /** The version in force; only effective settings tell it. */
  codeSetId: string;
  name: string;
  isEnabled: boolean;
  showInPicker: boolean;
  /** From 0 to 1000; a text while somebody types it. */
  searchPriority: number | string;
  isPrimary: boolean;
  isReportingSet: boolean;
  /** The facilities of the country keep it as their reporting list. */
  reportingMandatory: boolean;
  /** The country requires it here. */
  locked: boolean;
}

const key = text('codeSetKey', 'key');
const setId = text('codeSetId');
const named = text('name');
const isEnabled = flag('isEnabled');
const isShown = flag('showInPicker');
const order = number('searchPriority');
const isPrimary = flag('isPrimary');
const isReporting = flag('isReportingSet');
const isMandatory = flag('reportingMandatory');
const isLocked = flag('locked');

const settingRow = (row: Fields): CodeSetSettingRow => ({
  codeSetKey: key(row),
  codeSetId: setId(row),
  name: named(row),
  isEnabled: isEnabled(row),
  showInPicker: isShown(row),
  searchPriority: order(row) ?? 0,
  isPrimary: isPrimary(row),
  isReportingSet: isReporting(row),
  reportingMandatory: isMandatory(row),
  locked: isLocked(row),
});

/** Settings without their lists are none: saved again they would switch every list off. */
const rowsIn = (record: Fields) => expectList<Fields>(record.sets).map(settingRow);

export const codeSetSettingsOf = (answer: unknown) => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  const facility = isRecord(record.facility) ? record.facility : {};
  const available = isRecord(record.presetsAvailable) ? record.presetsAvailable : {};
  return {
    facility: { name: asText(facility.name), countryCode: asText(facility.countryCode) },
    source: asText(record.source),
    preset: asText(record.preset),
    sets: rowsIn(record),
    nationalKey: asText(record.nationalKey),
    reportingLocked: record.reportingLocked === true,
    presetsAvailable: {
      global: available.global === true,
      national: available.national === true,
      mixed: available.mixed === true,
    },
    warnings: listOf<unknown>(record.warnings).map(asText).filter(Boolean),
  };
};
export type CodeSetSettings = ReturnType<typeof codeSetSettingsOf>;

export const effectiveSettingsOf = (answer: unknown) => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  return {
    sets: rowsIn(record),
    reportingKey: asText(record.reportingKey),
    primaryKey: asText(record.primaryKey),
  };
};
export type EffectiveCodeSetSettings = ReturnType<typeof effectiveSettingsOf>;

export const countryDefaultsOf = (answer: unknown) => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  return {
    sets: rowsIn(record),
    available: listOf<Fields>(record.available).map(each => ({ key: key(each), name: named(each) })),
  };
};
export type CountryCodeSetDefaultsRecord = ReturnType<typeof countryDefaultsOf>;

export interface ImportRemark {
  row: number | undefined;
  code: string;
  message: string;
}
const remark = (given: Fields): ImportRemark => ({
  row: asNumber(given.row),
  code: asText(given.code),
  message: asText(given.message),
});

/** What an import would do, or has done; of one that was refused its error carries the same lists. */
export const importReportOf = (given: unknown) => {
  const record = isRecord(given) ? given : {};
  const count = (name: string) => asNumber(record[name]) ?? 0;
  const remarks = many(remark, 'errors');
  return {
    dryRun: record.dryRun === true,
    rows: count('rows'),
    validRows: count('validRows'),
    linked: asNumber(record.linked),
    errors: remarks(record),
    warnings: many(remark, 'warnings')(record),
    skipped: many(remark, 'skipped')(record),
    inserted: count('inserted'),
    updated: count('updated'),
    imported: count('imported'),
    replaced: count('replaced'),
  };
};
export type CodeSetImportReport = ReturnType<typeof importReportOf>;

const PENDING = ['visit_diagnosis', 'ongoing_condition', 'death_cause'] as const;

export const backfillPreviewOf = (answer: unknown) => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  // Without these counts nobody knows whether something waits.
  const pending = isRecord(record.pending) ? record.pending : expectRecord(undefined);
  const estimate = isRecord(record.estimate) ? record.estimate : {};
  const count = (name: string) => asNumber(pending[name]) ?? 0;
  return {
    pending: {
      total: count('total'),
      ...(Object.fromEntries(PENDING.map(kind => [kind, count(kind)])) as Record<
        (typeof PENDING)[number],
        number
      >),
    },
    canRun: record.canRun === true,
    reason: asText(record.reason),
    reportingName: asText(record.reportingName),
    estimate: {
      notReachedShare: asNumber(estimate.notReachedShare),
      evaluatedRecords: asNumber(estimate.evaluatedRecords),
      topNotReached: listOf<Fields>(estimate.topNotReached).map(each => ({
        code: asText(each.code),
        records: asNumber(each.records) ?? 0,
      })),
    },
  };
};
export type BackfillPreview = ReturnType<typeof backfillPreviewOf>;

export interface BackfillBatchResult {
  coded: number;
  done: boolean;
  /** What the next batch begins with. */
  cursor: string;
}
export const backfillBatchOf = (answer: unknown): BackfillBatchResult => {
  const found = unwrapCodeSetAnswer(answer);
  const record = isRecord(found) ? found : {};
  return {
    coded: asNumber(record.coded) ?? 0,
    done: record.done === true || !isRecord(found),
    cursor: asText(record.cursor),
  };
};

export interface CodeText {
  code: string;
  display: string;
}
const codeText = (given: unknown): CodeText =>
  isRecord(given)
    ? { code: text('code', 'fromCode')(given), display: text('display', 'name', 'fromDisplay')(given) }
    : { code: asText(given), display: '' };

const lengthOf = (value: unknown): number => (Array.isArray(value) ? value.length : (asNumber(value) ?? 0));

/** How much of one list has a code in another. */
export const coverageOf = (answer: unknown) => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  const total = asNumber(record.total);
  if (total === undefined) expectRecord(undefined);
  return {
    from: asText(record.from),
    to: asText(record.to),
    percentMapped: asNumber(record.percentMapped) ?? 0,
    mapped: asNumber(record.mapped) ?? 0,
    total: total ?? 0,
    approved: lengthOf(record.approved),
    pending: lengthOf(record.pending),
    unmapped: lengthOf(record.unmapped),
    /** Which have none, where the server names them. */
    withoutCode: Array.isArray(record.unmapped) ? record.unmapped.map(codeText) : [],
  };
};
export type CodeSetCoverage = ReturnType<typeof coverageOf>;

export const versionDiffOf = (answer: unknown) => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  return {
    added: expectList<unknown>(record.added).map(codeText),
    removed: expectList<unknown>(record.removed).map(codeText),
    changed: expectList<Fields>(record.changed).map(each => ({
      code: asText(each.code),
      oldDisplay: asText(each.oldDisplay),
      newDisplay: text('newDisplay', 'display')(each),
    })),
    unchanged: lengthOf(record.unchanged),
  };
};
export type CodeSetVersionDiff = ReturnType<typeof versionDiffOf>;

/** As the server sent it: what else it holds goes back whole. */
export interface Dhis2Config extends Fields {
  dhis2Url: string;
  username: string;
  orgUnitId: string;
}
export const dhis2ConfigOf = (answer: unknown): Dhis2Config => {
  // Nothing stored is no fault; what cannot be read would be saved over.
  const found = unwrapCodeSetAnswer(answer) ?? {};
  const record = isRecord(found) ? found : expectRecord(found);
  return {
    ...record,
    dhis2Url: asText(record.dhis2Url),
    username: asText(record.username),
    orgUnitId: asText(record.orgUnitId),
  };
};

export interface Dhis2Mapping {
  icdCode: string;
  dataElementUid: string;
  categoryOptionComboUid?: string;
}
export const dhis2MappingsOf = (answer: unknown): Dhis2Mapping[] => {
  const record = expectRecord(unwrapCodeSetAnswer(answer));
  return expectList<Fields>(record.mappings).map(each => ({
    icdCode: asText(each.icdCode),
    dataElementUid: asText(each.dataElementUid),
    ...(each.categoryOptionComboUid ? { categoryOptionComboUid: asText(each.categoryOptionComboUid) } : {}),
  }));
};

/** A diagnosis with its codes; the first one is the main code. */
export interface DiagnosisCodeSearchHit extends Fields {
  display?: string;
  codes?: Fields[];
}
