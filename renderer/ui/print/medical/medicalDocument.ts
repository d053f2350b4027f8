import { formatMoney } from '#core/display/money';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { sumMoney, timesMoney } from '#core/kit/cents';
import { formatDateTime, formatDay } from '#core/kit/dates';
import type { MedicalReportPayload } from '../services/medicalReportsService';

/** How a field is filled in; what it records is the text of its input, a list or a yes. */
export type FieldKind =
  'text' | 'long' | 'day' | 'moment' | 'time' | 'choice' | 'list' | 'check' | 'sum' | 'bill';

export interface DocumentField {
  name: string;
  label: string;
  kind: FieldKind;
  /** For choices and lists; others may be typed into a list. */
  options?: readonly string[];
  /** Shown in the box, at its right. */
  unit?: string;
}

export interface DocumentSection {
  title: string;
  fields: readonly DocumentField[];
}

/** One line of a bill; its numbers as they were typed. */
export interface BillLine {
  description: string;
  quantity: string;
  unitPrice: string;
}

export type FormValue = string | boolean | string[] | BillLine[];
export type FormValues = Record<string, FormValue>;

/** What the reader of stays gives; without a connection a screen may know no more than which stay it is. */
export interface DocumentStay {
  _id: string;
  admissionDate?: string;
  dischargeDate?: string;
  ward?: string;
  admittingDiagnosis?: string;
  /** The final one, else that of the admission. */
  diagnosis?: string;
}

/** Whom and what a document is about, as the screen that opens it knows them. */
export interface DocumentSubject {
  patient: Fields;
  patientName: string;
  encounter?: Fields | null;
  admission?: DocumentStay | null;
}

export interface MedicalDocument {
  /** Over the paper, and the name of the print job. */
  title: string;
  filePrefix: string;
  sections: readonly DocumentSection[];
  /** What is known before anybody types. */
  start?: (about: DocumentSubject & { today: string; clinician: string }) => FormValues;
  /** The sentence that a certificate stands for, above its particulars. */
  statement?: (values: FormValues, patientName: string) => string;
  /** How it is recorded on the server; some are only printed. */
  save?: {
    create: (patientId: string, report: MedicalReportPayload) => Promise<unknown>;
    title: (values: FormValues, patientName: string) => string;
    summary: (values: FormValues) => string;
    /** What the report belongs to besides its patient. */
    of?: 'encounter' | 'admission';
  };
}

/** "injuryType choice Type of injury: Blunt, Burn" and the like, one field a line. */
export function fieldsOf(text: string): DocumentField[] {
  return text
    .trim()
    .split('\n')
    .map(line => {
      const [name = '', kind = '', ...rest] = line.trim().split(' ');
      const [words = '', options] = rest.join(' ').split(': ');
      const [label = '', unit] = words.split(' | ');
      return {
        name,
        kind: kind as FieldKind,
        label,
        ...(unit && { unit }),
        ...(options && { options: options.split(', ') }),
      };
    });
}

export const allFields = (document: MedicalDocument): DocumentField[] =>
  document.sections.flatMap(({ fields }) => fields);

const EMPTY: Partial<Record<FieldKind, FormValue>> = { list: [], check: false, bill: [] };

export const isBillLine = (value: unknown): value is BillLine => isRecord(value) && 'unitPrice' in value;

/** What one line costs; nothing while its price is not typed. */
export function billLineAmount({ quantity, unitPrice }: BillLine): number | undefined {
  const price = asNumber(unitPrice);
  const count = quantity.trim() === '' ? 1 : asNumber(quantity);
  return price === undefined || count === undefined ? undefined : timesMoney(price, count);
}

/** All lines together, with two decimals; empty for a bill without lines. */
export function billTotal(lines: FormValue | undefined): string {
  const amounts = Array.isArray(lines) ? lines.filter(isBillLine).map(billLineAmount) : [];
  return amounts.length === 0 ? '' : sumMoney(amounts).toFixed(2);
}

const billLineText = (line: BillLine) =>
  `${line.description}: ${line.quantity.trim() || '1'} × ${formatMoney(line.unitPrice)} = ${formatMoney(billLineAmount(line) ?? 0)}`;

export function startValues(
  document: MedicalDocument,
  about: DocumentSubject & { today: string; clinician: string },
): FormValues {
  const empty = allFields(document).map(({ name, kind }) => [name, EMPTY[kind] ?? '']);
  return { ...Object.fromEntries(empty), ...document.start?.(about) };
}

/** A value as it is read on paper; empty where nothing was filled in. */
export function printedValue({ kind, unit }: DocumentField, value: FormValue | undefined): string {
  if (kind === 'check') return value ? 'Yes' : 'No';
  if (kind === 'bill')
    return Array.isArray(value) ? value.filter(isBillLine).map(billLineText).join('\n') : '';
  if (Array.isArray(value)) return value.join(', ');
  const text = asText(value).trim();
  if (!text) return '';
  if (kind === 'day') return formatDay(text, 'long');
  if (kind === 'moment') return formatDateTime(text, 'long');
  return unit ? `${text} ${unit}` : text;
}

/** Eye, verbal and motor response together; nothing until all three are known. */
export function comaScore({ gcsE, gcsV, gcsM }: FormValues): string {
  const parts = [gcsE, gcsV, gcsM].map(part => asNumber(asText(part).split(' ')[0]));
  return parts.every(part => part) ? String(parts.reduce((sum, part) => sum! + part!, 0)) : '';
}

interface Filled extends DocumentSubject {
  values: FormValues;
  signature: string;
  notes: string;
}

/** Some screens know a patient only by this name. */
export const patientIdOf = ({ patient }: DocumentSubject, { save }: MedicalDocument): string =>
  idOf(patient) || (save?.of === 'admission' ? asText(patient.patientId) : '');

/** What the server keeps of a filled document. */
export function payloadOf(document: MedicalDocument, filled: Filled): MedicalReportPayload | undefined {
  const { save } = document;
  if (!save) return undefined;
  const { values, patientName, signature, notes, encounter, admission } = filled;
  const formData = Object.fromEntries(
    allFields(document)
      .filter(({ name, kind }) => kind !== 'sum' || Number(values[name]) > 0)
      .map(({ name }) => [name, values[name]]),
  );
  const encounterId = idOf(encounter) || asText(encounter?.encounterId);
  return {
    title: save.title(values, patientName),
    summary: save.summary(values),
    formData,
    // Some lists give a patient where a visit is expected.
    ...(save.of === 'encounter' &&
      encounterId &&
      encounterId !== patientIdOf(filled, document) && { encounterId }),
    ...(save.of === 'admission' && { admissionId: admission?._id || null }),
    ...(signature && { signatureDataUrl: signature }),
    ...(notes && { notes }),
  };
}

export const fileNameOf = ({ filePrefix }: MedicalDocument, patientName: string, day: string): string =>
  `${filePrefix}${patientName.replace(/\s+/g, '_')}_${day}.pdf`;

/** The first text that says something. */
export const firstText = (...values: (FormValue | undefined)[]): string => asText(firstOf(...values));
