/*
 * Turns a clinical form, filled or empty, into an HTML page and hands it to the printer. The saved
 * answers are joined with those the context supplies and run through the form's computation, which
 * yields the values, the fields in sight and the bands. Each section then becomes either a table
 * of rows or a run of single lines, set between the patient's heading and a foot for signing.
 * Whether the paper is blank is decided once from the answers and passed down, and it changes what
 * the sections print. Nothing is kept between calls.
 */
import { isEmptyValue } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { printHtml } from '#ui/files/print';
import { patientSex } from '#ui/people/patientIdentity';
import { escapePrintText, printPage } from '#ui/print/printParts';
import { answerText, savedAnswerText } from '../services/answerText';
import { computeForm } from '../services/formComputation';
import type {
  ClinicalFormContext,
  ClinicalFormDefinition,
  FormAnswers,
  FormField,
  FormRow,
} from '../services/formDefinition';
import { answerOf, isComputedField, isDisplayField } from '../services/formRules';
import { fieldLabel, laidOut } from './form/formLayout';
import { coreAnswers } from './form/useFormFilling';

export interface FormToPrint {
  definition: ClinicalFormDefinition;
  /** None: an empty form, to be filled in by hand. */
  answers?: FormAnswers | null;
  /**
   * Keyed by section key, for repeating sections only; a grid field takes its rows from its own
   * answer instead.
   */
  rows?: Readonly<Record<string, readonly FormRow[]>>;
  context?: ClinicalFormContext | null;
  /** When it was filled: what hangs on the patient's age is worked out for that day. */
  recordedAt?: string;
  /** At the foot of the last sheet: who filled and signed it, and when. */
  signature?: string;
  /** Who signed it, where the form itself has a place for that. */
  signed?: string;
}

/**
 * Everything under .answers spans both columns except a plain .row, which takes one; .wide gives a
 * row the full width again. The pre-line rule keeps the line breaks typed into an answer.
 */
const STYLE = `<style>
.cf h2{letter-spacing:0;text-transform:none;font-size:11pt}
.cf .id{margin:3mm 0 0;font-size:9.5pt}
.cf .id th{width:18%;background:none;color:#475569;font-weight:400}
.cf .answers{display:grid;grid-template-columns:1fr 1fr;gap:0 8mm}
.cf .answers>*{grid-column:1/-1}
.cf .answers>.row{grid-column:auto;grid-template-columns:2fr 3fr}
.cf .answers>.row.wide{grid-column:1/-1;grid-template-columns:1fr 4fr}
.cf .row span{white-space:normal}
.cf .row b{white-space:pre-line}
.cf .line{display:block;min-height:6mm;border-bottom:1px solid #94a3b8}
.cf .tick{display:inline-block;width:3mm;height:3mm;margin:0 1mm 0 0;border:1px solid #475569}
.cf .choices{font-weight:400}
.cf .choices>span{display:inline-block;margin-right:4mm;color:inherit;white-space:nowrap}
.cf .note{margin:1mm 0;color:#475569;font-size:9.5pt}
</style>`;

/**
 * Markup here is joined from plain strings, so labels and answers pass through this first;
 * otherwise a "<" in an answer would be read as a tag.
 */
const text = escapePrintText;

/** Choices to tick, or a line to write on. */
function spaceFor({ options = [], type }: FormField): string {
  // A boolean gets Yes and No even if it carries options of its own.
  if (type === 'boolean' || options.length > 0) {
    const labels = type === 'boolean' ? ['Yes', 'No'] : options.map(({ label }) => label);
    const choices = labels.map(label => `<span><i class="tick"></i>${text(label)}</span>`).join('');
    return `<b class="choices">${choices}</b>`;
  }
  return '<b class="line">&nbsp;</b>';
}

function rowsTable(fields: readonly FormField[], rows: readonly FormAnswers[], isBlank: boolean): string {
  const columns = fields.filter(field => !isDisplayField(field));
  const heading = columns.map(column => `<th>${text(fieldLabel(column))}</th>`).join('');
  // An empty paper gets six numbered lines to write on, whatever rows were passed.
  const lines: readonly FormAnswers[] = isBlank ? Array.from({ length: 6 }, () => ({})) : rows;
  const body = lines.map((row, place) => {
    const cells = columns.map(column => {
      const answer = answerText({ ...column, unit: undefined }, answerOf(row, column.code));
      return `<td>${isBlank ? '&nbsp;' : text(answer || '—')}</td>`;
    });
    return `<tr><td>${place + 1}</td>${cells.join('')}</tr>`;
  });
  // Reached only on a filled form, as a blank one has its six lines.
  if (body.length === 0) return '<p class="note">No observations recorded.</p>';
  return `<table><thead><tr><th>#</th>${heading}</tr></thead><tbody>${body.join('')}</tbody></table>`;
}

const LONG_ANSWER = 60;

interface Line {
  value: unknown;
  band: unknown;
  signed?: string;
  isBlank: boolean;
}

/**
 * Headings, display fields and grids return early, because they have no single answer to print
 * beside a label.
 */
function fieldLine(field: FormField, { value, band, signed, isBlank }: Line): string {
  const { type, label, helpText, columns = [] } = field;
  if (type === 'heading') return `<p><b>${text(label)}</b></p>`;
  if (isDisplayField(field))
    return `<p class="note">${text([label, helpText].filter(Boolean).join(' '))}</p>`;
  if (type === 'grid')
    return `<div><p class="note">${text(label)}</p>${rowsTable(columns, Array.isArray(value) ? value : [], isBlank)}</div>`;
  // A blank form may still hold answers known from the context; those are printed, and only the
  // empty fields get space for a pen.
  const isOpen = isBlank && isEmptyValue(value);
  const words =
    savedAnswerText(field, value, { band, signature: signed }) ||
    (isComputedField(field) ? '—' : 'Not answered');
  // An answer of 60 characters stays in half the width, one of 61 takes all of it. On an open
  // field three choices fit in half, four do not.
  const isWide =
    type === 'textarea' || words.length > LONG_ANSWER || (isOpen && (field.options?.length ?? 0) > 3);
  const shown = isOpen ? spaceFor(field) : `<b>${text(words)}</b>`;
  return `<div class="row${isWide ? ' wide' : ''}" data-keep-together><span>${text(isOpen ? fieldLabel(field) : label)}</span>${shown}</div>`;
}

function headOf(
  { formName }: ClinicalFormDefinition,
  context: ClinicalFormContext | null | undefined,
): string {
  // These defaults replace undefined but not null, so admission and letterhead are still read with
  // ?. below.
  const { patient = {}, admission = {}, letterhead = {} } = context ?? {};
  const pairs: [string, unknown][][] = [
    [
      ["Patient's Name", patient.fullName],
      ['Gender M/F', patient.gender && patientSex({ gender: patient.gender })],
    ],
    [
      ['Hospital Number', patient.hospitalNumber],
      ['Age', patient.ageDisplay],
    ],
    [
      ['Ward', admission?.wardName],
      ['Bed Number', admission?.bedNumber],
    ],
  ];
  const cell = ([label, value]: [string, unknown]) => `<th>${text(label)}</th><td>${text(value || '—')}</td>`;
  const under = [letterhead?.subtitle, letterhead?.address, letterhead?.localFormNumber]
    .filter(Boolean)
    .join(' · ');
  return (
    `<header><p class="facility">${text(letterhead?.name || '')}</p>${under ? `<p>${text(under)}</p>` : ''}` +
    `<h1>${text(formName)}</h1></header>` +
    `<table class="id"><tbody>${pairs.map(row => `<tr>${row.map(cell).join('')}</tr>`).join('')}</tbody></table>`
  );
}

/** One form as a paper that stands alone. */
export function printedFormHtml(form: FormToPrint): string {
  const { definition, answers, rows = {}, context, recordedAt, signature, signed } = form;
  // An empty object counts as filled: its unanswered fields say so in words instead of leaving a
  // line to write on.
  const isBlank = !answers;
  // Spread last, so an answer from the context wins over a saved one with the same code.
  const given = { ...answers, ...coreAnswers(context?.core) };
  const { values, shown, bands } = computeForm(definition, given, {
    patientBirthDate: context?.patient?.dateOfBirth,
    now: parseMoment(recordedAt),
  });
  const sections = laidOut(definition).map(({ section, fields }) => {
    // Rows of a repeating section bypass the computed values and the check on what is shown; a
    // section without rows falls back to an empty list.
    const lines = section.repeating
      ? rowsTable(fields, rows[section.key] ?? [], isBlank)
      : fields
          // On an empty paper nobody knows yet which questions will be asked.
          .filter(({ code }) => isBlank || shown.has(code))
          .map(field => {
            // Read from the computed values, not from what was given, so that worked-out fields
            // print too.
            const [value, band] = [answerOf(values, field.code), answerOf(bands, field.code)];
            return fieldLine(field, { value, band, signed, isBlank });
          })
          .join('');
    const note = section.note ? `<p class="note">${text(section.note)}</p>` : '';
    return `<section><h2>${text(section.title)}</h2>${note}<div class="answers">${lines}</div></section>`;
  });
  // Depends on the signature alone: a filled form without one also gets the places to sign by
  // hand.
  const foot = signature
    ? `<p class="note" data-keep-together>${text(signature)}</p>`
    : '<div class="signatures" data-keep-together><div>Name and designation</div><div>Signature and date</div></div>';
  const { fullName, hospitalNumber } = context?.patient ?? {};
  return printPage(
    `${STYLE}<div class="cf">${headOf(definition, context)}${sections.join('')}${foot}</div>`,
    {
      foot: [fullName, hospitalNumber, definition.formName],
    },
  );
}

/** Prints a form from this device, under the facility's letterhead; the server is not needed. */
export const printForm = (form: FormToPrint): Promise<boolean> =>
  printHtml(printedFormHtml(form), { title: form.definition.formName });
