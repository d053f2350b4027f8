import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { newestFirst } from '../../services/recordDates';

export interface ChartNote extends Fields {
  _id: string;
  note: string;
  createdAt?: string;
  authorName?: string;
}

const SOAP = ['subjective', 'objective', 'assessment', 'plan'];

/** The text of a note; one that was written part by part names its parts. */
function textOf(note: Fields): string {
  const written = firstOf(asText(note.note), asText(note.content), asText(note.text));
  const parts = SOAP.map(part => [part, asText(note[part]).trim()])
    .filter(([, text]) => text)
    .map(([part, text]) => `${part!.toUpperCase()}: ${text}`);
  const pain = asNumber(note.painScore);
  return [written, ...parts, pain !== undefined && `PAIN SCORE: ${pain} of 10`].filter(Boolean).join('\n');
}

function toChartNote(note: Fields): ChartNote {
  const by = isRecord(note.createdBy) ? note.createdBy.name : undefined;
  const createdAt = asText(firstOf(note.createdAt, note.date, note.noteDate, note._createdAt));
  const text = textOf(note);
  return {
    encounterId: note.encounterId,
    visitId: note.visitId,
    _id: idOf(note) || `${createdAt} ${text}`,
    note: text,
    createdAt,
    authorName: asText(firstOf(note.authorName, note.createdByName, note.doctor, by)),
  };
}

/** The notes of several answers in one list, each once, newest first. */
export function mergeNotes(lists: readonly (readonly Fields[])[]): ChartNote[] {
  const known = new Map<string, ChartNote>();
  for (const note of lists.flat().map(toChartNote))
    if (note.note && !known.has(note._id)) known.set(note._id, note);
  return newestFirst([...known.values()], note => note.createdAt);
}

/** The loaded notes, and before them what was written here and is not among them yet. */
export function withWritten(loaded: readonly ChartNote[], written: readonly ChartNote[]): ChartNote[] {
  const ids = new Set(loaded.map(note => note._id));
  const texts = new Set(loaded.map(note => note.note));
  return [...written.filter(note => !ids.has(note._id) && !texts.has(note.note)), ...loaded];
}

/** The note as the server answered it, or as it was typed while it waits to be sent. */
export function writtenNote(answer: unknown, text: string): ChartNote {
  const record = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const saved = isRecord(record) ? record : {};
  return {
    _id: idOf(saved) || `local-note-${Date.now()}`,
    note: firstOf(asText(saved.note)) ?? text,
    createdAt: firstOf(asText(saved.createdAt)) ?? timeNow().toISOString(),
    authorName: asText(firstOf(saved.authorName, saved.createdByName)),
  };
}

const HEADINGS = [
  'history of presenting complaint',
  'history of present illness',
  'past medical history',
  'presenting complaint',
  'physical examination',
  'chief complaint',
  'family history',
  'social history',
  'recommendations',
  'investigations',
  'vital signs',
  'pain score',
  'examination',
  'medications',
  'impression',
  'assessment',
  'subjective',
  'objective',
  'allergies',
  'diagnosis',
  'treatment',
  'follow-up',
  'follow up',
  'findings',
  'progress',
  'history',
  'plan',
];
const MARKER = new RegExp(`(?<=^|[\\s.;])(${HEADINGS.join('|')})\\s*:`, 'gi');

export interface NoteSection {
  heading: string;
  body: string;
}

const titled = (text: string) => text.toLowerCase().replace(/(^|\s)\S/g, letter => letter.toUpperCase());

/** A note split at the headings written into it: "ASSESSMENT: strain; plan: rest" has two sections. */
export function noteSections(text: string): { intro: string; sections: NoteSection[] } {
  const marks = [...text.matchAll(MARKER)];
  const sections = marks.map((mark, at) => ({
    heading: titled(mark[1]!),
    body: text.slice(mark.index + mark[0].length, marks[at + 1]?.index).trim(),
  }));
  return { intro: text.slice(0, marks[0]?.index).trim(), sections };
}

/** The points of a text: its lines, without the signs that began them. */
export const notePoints = (text: string): string[] =>
  text
    .split(/\r?\n|•/)
    .map(line => line.replace(/^\s*([-*–]|\d+[.)])\s+/, '').trim())
    .filter(Boolean);
