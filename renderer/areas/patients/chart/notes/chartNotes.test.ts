import { expect, test } from 'vitest';
import { mergeNotes, notePoints, noteSections, withWritten, writtenNote } from './chartNotes';

test('a note is split at the headings written into it', () => {
  expect(noteSections('Pain since Monday. ASSESSMENT: likely strain; plan: rest')).toEqual({
    intro: 'Pain since Monday.',
    sections: [
      { heading: 'Assessment', body: 'likely strain;' },
      { heading: 'Plan', body: 'rest' },
    ],
  });
  expect(noteSections('Explain: nothing')).toEqual({ intro: 'Explain: nothing', sections: [] });
  expect(notePoints('- rest\n2. ice\n\n• heat')).toEqual(['rest', 'ice', 'heat']);
});

test('a note of two answers is listed once, and one written in parts is readable', () => {
  const soap = { _id: 's', subjective: 'Cough', plan: 'Rest', painScore: 0, createdAt: '2024-01-02' };
  const notes = mergeNotes([[soap], [{ _id: 'n', note: 'Better', createdAt: '2024-01-03' }, soap]]);
  expect(notes.map(note => note.note)).toEqual([
    'Better',
    'SUBJECTIVE: Cough\nPLAN: Rest\nPAIN SCORE: 0 of 10',
  ]);
});

test('a written note stays until the server’s list holds it', () => {
  const written = [writtenNote({ data: { _id: 'local_1' } }, 'Walks again')];
  const before = mergeNotes([[{ _id: 'n', note: 'Better' }]]);
  expect(withWritten(before, written).map(note => note.note)).toEqual(['Walks again', 'Better']);
  const after = mergeNotes([[{ _id: 'server', note: 'Walks again' }]]);
  expect(withWritten(after, written)).toEqual(after);
});
