/*
 * Writes the parts that differ in square brackets, so that each expected result reads as one line.
 */
import { expect, test } from 'vitest';
import { differingLetters } from './differingLetters';

const marked = (text: string, other: string, alike?: boolean) =>
  differingLetters(text, other, alike)
    .map(part => (part.differs ? `[${part.text}]` : part.text))
    .join('');

// Only the first text is marked, and case is ignored. Below 80% of the shorter text's letters in
// common, nothing is marked.
test.each([
  ['Josephine Wari', 'Joseph Wari', 'Joseph[ine] Wari'],
  ['Joseph Wari', 'Josephine Wari', 'Joseph Wari'],
  ['Elizabeth Tuilagi-Namaliu', 'Elisabeth Tuilagi', 'Eli[z]abeth Tuilagi[-Namaliu]'],
  ['+675 7123 4567', '7123 4567', '[+675 ]7123 4567'],
  ['NHI-231702', 'NHI-231703', 'NHI-23170[2]'],
  ['ANA WARI', 'Ana Wari', 'ANA WARI'],
  ['Butibam, Lae', 'Tatana, Port Moresby', 'Butibam, Lae'],
  ['Ana', '', 'Ana'],
  ['', 'Ana', ''],
])('%s beside %s reads %s', (text, other, expected) => {
  expect(marked(text, other)).toBe(expected);
});

// Four of eleven letters agree here, fewer than the 8.8 needed.
test('what was taken for the same is marked whole where hardly a letter agrees', () => {
  expect(marked('12 May 1980', '03 Nov 1975', true)).toBe('[12 May 1980]');
});

test('very long texts keep nobody waiting', () => {
  const started = performance.now();
  // With no equal end, 50,000 times 50,000 steps exceed the limit, so the letters are not compared
  // one by one.
  marked('a'.repeat(50_000), 'b'.repeat(50_000));
  expect(performance.now() - started).toBeLessThan(500);
});
