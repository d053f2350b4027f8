/*
 * Turns clinical notes into a complete HTML page for printing. Small readers pick text, date and
 * author from the differing field names a note may carry, and small builders turn its values into
 * paragraphs or lists. soapNoteHtml puts these together for one note, and clinicalNotesHtml adds
 * the style, the header and the patient's facts. Builders answer with an empty string where there
 * is nothing to print, and the caller filters those out.
 */
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { escapePrintText } from '#ui/print/printParts';

export const noteTextOf = (note: Fields): string =>
  asText(firstOf(note.note, note.content, note.text, note.notes, note.noteText));

export const noteDateOf = (note: Fields): string =>
  asText(firstOf(note.date, note.noteDate, note.createdAt, note._createdAt));

/**
 * The name is read from createdBy only if that is an object; otherwise the last candidate is
 * simply false.
 */
export const noteAuthorOf = (note: Fields): string =>
  asText(
    firstOf(
      note.doctor,
      note.authorName,
      note.createdByName,
      isRecord(note.createdBy) && note.createdBy.name,
    ),
  );

/**
 * Values of a note are escaped on their way into the markup, here or by a direct call of
 * escapePrintText.
 */
const text = (value: unknown): string => escapePrintText(asText(value));
const paragraph = (heading: string, value: unknown): string =>
  asText(value) && `<p><b>${heading}</b> ${text(value)}</p>`;
/**
 * Items go into the markup as they are, so callers must escape them first, as listed and objective
 * do. An empty list leaves out the heading too.
 */
const bullets = (heading: string, items: readonly string[]): string =>
  items.length > 0
    ? `<p><b>${heading}</b></p><ul>${items.map(item => `<li>${item}</li>`).join('')}</ul>`
    : '';
const joined = (value: unknown): string =>
  Array.isArray(value) ? value.map(asText).map(text).join(', ') : '';
/**
 * An array becomes bullets and anything else one paragraph, so a plan may be a list or plain text.
 */
const listed = (heading: string, value: unknown): string =>
  Array.isArray(value) ? bullets(heading, value.map(text)) : paragraph(heading, value);

/**
 * An object prints its three lines even where one has no entries; its label then stands alone.
 * Arrays are joined with commas: Clear and Soft become "Clear, Soft".
 */
function objective(value: unknown): string {
  if (!isRecord(value)) return paragraph('O — Objective:', value);
  return bullets('O — Objective:', [
    `Vital Signs: ${joined(value.vitalSigns)}`,
    `Physical Exam: ${joined(value.physicalExam)}`,
    `Investigations: ${joined(value.investigations)}`,
  ]);
}

/** One clinical note on paper, part by part as it was written. */
export function soapNoteHtml(note: Fields): string {
  const author = noteAuthorOf(note);
  const written = noteTextOf(note);
  // The order here is the order on paper. The note's general text is printed only when there is no
  // subjective part, and then without a heading.
  const parts = [
    paragraph('Primary Diagnosis:', note.primaryDiagnosis),
    asText(note.subjective)
      ? paragraph('S — Subjective:', note.subjective)
      : written && `<p>${escapePrintText(written)}</p>`,
    objective(note.objective),
    listed('A — Assessment:', note.assessment),
    listed('P — Plan:', note.plan),
    author && `<p style="text-align:right;font-style:italic">— ${escapePrintText(author)}</p>`,
  ];
  return `<div class="note-entry" data-keep-together><p class="note-date">${escapePrintText(
    formatDateTime(noteDateOf(note), 'short', 'Date unknown'),
  )}</p>${parts.filter(Boolean).join('')}</div>`;
}

/**
 * The pre-line rule keeps the line breaks inside a note's text, which HTML would otherwise fold
 * into spaces.
 */
const STYLE = `
@page{size:A4;margin:0}
body{margin:0;background:#fff;color:#0f172a;font:10.5pt/1.45 Inter,Arial,sans-serif}
header{display:flex;justify-content:space-between;align-items:baseline;padding-bottom:3mm;border-bottom:1.5px solid #0f172a}
h1{margin:0;font-size:15pt}
header span{color:#475569}
dl{display:flex;flex-wrap:wrap;gap:1mm 8mm;margin:4mm 0;font-size:10pt}
dl div{display:flex;gap:2mm}dt{color:#475569}dd{margin:0;font-weight:600}
.note-entry{padding:3mm 0;border-top:1px solid #cbd5e1}
.note-entry p,.note-entry ul{margin:0 0 1.5mm;white-space:pre-line}
.note-date{color:#475569;font-size:9pt;font-weight:600}
`;

export interface PrintedNotes {
  facility: string;
  patient: readonly (readonly [label: string, value: string])[];
  vitals: string;
  /**
   * Printed in the order given; nothing here sorts them.
   */
  notes: readonly Fields[];
}

/** The patient's clinical notes as a page to print. */
export function clinicalNotesHtml({ facility, patient, vitals, notes }: PrintedNotes): string {
  // Vitals are added as the last fact, and facts with an empty value drop out together with their
  // label.
  const facts = [...patient, ['Vitals', vitals] as const]
    .filter(([, value]) => value)
    .map(([label, value]) => `<div><dt>${label}</dt><dd>${escapePrintText(value)}</dd></div>`);
  return (
    `<!doctype html><html lang="en"><head><meta charset="utf-8"><style>${STYLE}</style></head><body>` +
    `<header><h1>Clinical notes</h1><span>${escapePrintText(facility)}</span></header>` +
    `<dl>${facts.join('')}</dl>${notes.map(soapNoteHtml).join('')}</body></html>`
  );
}
