/*
 * Checks how `mergeMessages` combines, replaces and orders messages, and which files `refusalOf`
 * turns down once `withOwnType` has corrected their type.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '../services/chatTypes';
import { refusalOf, withOwnType } from './attachmentRules';
import { mergeMessages } from './conversationRules';

/**
 * Messages share sender and words unless `more` overrides them, so by default only id and minute
 * tell them apart.
 */
const message = (id: string, minute: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  senderId: 'me',
  content: 'Ok',
  createdAt: new Date(2026, 4, 3, 8, minute).toISOString(),
  ...more,
});
const ids = (messages: readonly ChatMessage[]) => messages.map(({ id }) => id);

test('messages come together once each and in order, whichever way they arrive', () => {
  const before = [message('a', 1), message('c', 3, { attachmentSignedUrl: 'x' })];
  const merged = mergeMessages(before, [message('c', 3, { content: 'New' }), message('b', 2)]);
  expect(ids(merged)).toEqual(['a', 'b', 'c']);
  // The arriving copy of "c" has no signed URL, so the known one survives while the content is
  // replaced.
  expect(merged[2]).toMatchObject({ content: 'New', attachmentSignedUrl: 'x' });
});

test('a waiting message gives way to the server’s copy, not to an earlier one of the same words', () => {
  const waiting = message('local', 5, { _isLocal: true });
  const before = [message('old', 1), waiting];
  // "old" is already known by its id, so no waiting message is looked for and "local" stays.
  expect(ids(mergeMessages(before, [message('old', 1)]))).toEqual(['old', 'local']);
  expect(ids(mergeMessages(before, [message('theirs', 4, { senderId: 'other' })]))).toHaveLength(3);
  expect(ids(mergeMessages(before, [message('sent', 6)]))).toEqual(['old', 'sent']);
  // The first of two on a slow line arrives by a clock that is ahead of this one.
  const next = message('next', 5, { content: 'Next', isLeaving: true });
  // "sent" replaces "local", whose words it shares. "next" has other words and stays, and
  // `isLeaving` sorts it last although its minute 5 is before 6.
  expect(ids(mergeMessages([...before, next], [message('sent', 6)]))).toEqual(['old', 'sent', 'next']);
});

test('a file that cannot go with a message is refused with the reason', () => {
  const file = (name: string, type: string) => withOwnType(new File(['x'], name, { type }));
  expect(refusalOf(file('notes', 'text/plain'))).toBe(
    'File type "NOTES" is not supported. Accepted: PDF, DOC, DOCX, XLSX, CSV, PNG, JPG.',
  );
  // The ending decides here, in either case: the type becomes text/csv before the check.
  expect(refusalOf(file('Stock.CSV', 'application/vnd.ms-excel'))).toBeUndefined();
  const scan = { name: 'scan.pdf', type: 'application/pdf' };
  expect(refusalOf({ ...scan, size: 25e6 })).toBe('File scan.pdf exceeds the 20MB limit.');
  // Exactly 20 * 1024 * 1024 bytes, which still passes because only larger files are refused.
  expect(refusalOf({ ...scan, size: 20_971_520 })).toBeUndefined();
});
