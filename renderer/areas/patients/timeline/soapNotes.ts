import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { escapePrintText } from '#ui/print/printParts';

export const noteTextOf = (note: Fields): string =>
  asText(firstOf(note.note, note.content, note.text, note.notes, note.noteText));

export const noteDateOf = (note: Fields): string =>
  asText(firstOf(note.date, note.noteDate, note.createdAt, note._createdAt));

export const noteAuthorOf = (note: Fields): string =>
  asText(
    firstOf(
      note.doctor,
      note.authorName,
      note.createdByName,
      isRecord(note.createdBy) && note.createdBy.name,
    ),
  );

const text = (value: unknown): string => escapePrintText(asText(value));
const paragraph = (heading: string, value: unknown): string =>
  asText(value) && `<p><b>${heading}</b> ${text(value)}</p>`;
const bullets = (heading: string, items: readonly string[]): string =>
  items.length > 0
    ? `<p><b>${heading}</b></p><ul>${items.map(item => `<li>${item}</li>`).join('')}</ul>`
    : '';
const joined = (value: unknown): string =>
  Array.isArray(value) ? value.map(asText).map(text).join(', ') : '';
const listed = (heading: string, value: unknown): string =>
  Array.isArray(value) ? bullets(heading, value.map(text)) : paragraph(heading, value);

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
  const parts = [
    paragraph('Primary Diagnosis:', note.primaryDiagnosis),
    asText(note.subjective)
      ? paragraph('S — Subjective:', note.subjective)
      : written && `<p>${escapePrintText(written)}</p>`,
    objective(note.objective),
    listed('A — Assessment:', note.assessment),
    listed('P — Plan:', note.plan),
    author &&
      `<p style="padding-right:0.4em;text-align:right;font-style:italic">— ${escapePrintText(author)}</p>`,
  ];
  return `<div class="note-entry" data-keep-together><p class="note-date">${escapePrintText(
    formatDateTime(noteDateOf(note), 'short', 'Date unknown'),
  )}</p>${parts.filter(Boolean).join('')}</div>`;
}
