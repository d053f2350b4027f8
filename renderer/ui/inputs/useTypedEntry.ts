import { useLayoutEffect, useRef, useState } from 'react';
import {
  type EntryChange,
  type EntryRules,
  entryChange,
  leavingMessage,
  noteRefusal,
  withWords,
} from './typedEntry';

interface TypedEntryRequest {
  name: string;
  /** The value that the form holds; "" while there is none. */
  value: string;
  onChange?: (event: EntryChange) => void;
  rules: EntryRules;
  asks?: (value: string) => string;
}

const digitsIn = (text: string) => text.replace(/\D/g, '').length;

/** Where the caret belongs after so many digits. */
function placeAfter(text: string, digits: number): number {
  let place = 0;
  for (let left = digits; left > 0 && place < text.length; place++) if (/\d/.test(text[place]!)) left--;
  return place;
}

/** All of it, or the time alone where the cursor stands in that of a day and time. */
function selectPart(box: HTMLInputElement): void {
  const { value, selectionStart } = box;
  const time = value.indexOf(', ') + 1;
  const at = selectionStart ?? 0;
  const isInTime = time > 0 && at >= time && at < value.length;
  box.setSelectionRange(isInTime ? time + 1 : 0, value.length);
}

/** What somebody types into a box, until it is a whole, valid value: nothing else is reported. */
export function useTypedEntry({ name, value, onChange, asks, rules: given }: TypedEntryRequest) {
  const rules = withWords(given);
  const [entry, setEntry] = useState<string>();
  const [isLeft, setIsLeft] = useState(false);
  /** The value that was entered here: what was on record already is asked about no more. */
  const [entered, setEntered] = useState('');
  const [answered, setAnswered] = useState('');
  const question = (value && value === entered && asks?.(value)) || '';
  const isAsked = question !== '' && question !== answered;
  const [message, setMessage] = useState('');
  // Nothing else stands there that could be saved in its place.
  const isUnread = !value && Boolean(entry) && (message !== '' || leavingMessage(entry!, rules) !== '');
  const input = useRef<HTMLInputElement>(null);
  const caret = useRef<number | undefined>(undefined);
  const isUntouched = useRef(false);
  const isPlaced = useRef(false);
  useLayoutEffect(() => {
    if (caret.current !== undefined) input.current?.setSelectionRange(caret.current, caret.current);
    caret.current = undefined;
  });

  const isWhole = (text: string) => text !== '' && rules.mask(`${text}0`) === text;
  const report = (next: string) => {
    setEntered(next);
    onChange?.(entryChange(name, next));
  };
  const type = (text: string, at: number | null) => {
    isUntouched.current = false;
    const next = rules.mask(text);
    // Mending a digit in the middle must not send the next one to the end.
    if (at !== null && at < text.length) caret.current = placeAfter(next, digitsIn(text.slice(0, at)));
    setEntry(next);
    const check = rules.check(next);
    setMessage('message' in check ? check.message : '');
    if ('value' in check) report(check.value);
    else if (!next && value) report('');
  };
  /** What was refused may hold by now: a minute has passed, or the other date was mended. */
  const lookAgain = () => {
    if (message && entry && !value && 'value' in rules.check(entry)) type(entry, null);
  };

  return {
    input,
    shown: entry === undefined || (isLeft && value) ? rules.shown(value) : entry,
    message,
    /** What has to be answered before the value is sent. */
    question: isAsked ? question : '',
    agree: () => setAnswered(question),
    /** The form around the box must not be sent yet. */
    isOpen: isUnread || isAsked,
    type,
    enter: () => {
      lookAgain();
      setIsLeft(false);
      // What nobody could read stays, with the reason, to be mended.
      if (!value && entry !== undefined) return;
      setEntry(rules.typed(value));
      setMessage('');
      if (!value) return;
      isUntouched.current = true;
      // The click puts the cursor somewhere first.
      setTimeout(() => {
        if (isUntouched.current && input.current) selectPart(input.current);
      });
    },
    /** Somebody has put the cursor there, and doesn't type the entry from its beginning. */
    place: () => {
      isPlaced.current = true;
    },
    /**
     * A whole entry has no room: a further digit would be dropped without a word, and the former time or day be saved. So it
     * takes the place of the one behind the cursor. False where there is room, and the box does it by itself.
     */
    typeOver: (key: string): boolean => {
      const box = input.current;
      if (!box) return false;
      const { value: text, selectionStart, selectionEnd } = box;
      const at = selectionStart ?? 0;
      const reachesEnd = selectionEnd !== at && selectionEnd === text.length;
      if (reachesEnd) isPlaced.current = false;
      if ((reachesEnd && at === 0) || !isWhole(text)) return false;
      // The colon of "08:00" stands there already.
      if (!/\d/.test(key)) return true;
      const next = at + text.slice(at).search(/\d/);
      if (next < at) {
        if (isPlaced.current) box.select();
        isPlaced.current = false;
        return false;
      }
      const put = (digits: string) => text.slice(0, next) + digits + text.slice(next + digits.length);
      // "9" over the first digit of "14:32" is the whole hour.
      const digits = rules.mask(put(key)) === put(key) ? key : `0${key}`;
      const end = next + digits.length;
      if (put(digits) !== text) type(put(digits), end);
      box.setSelectionRange(end, end);
      return true;
    },
    /** What is pasted into a whole entry takes its place, for the same reason. */
    pasteOver: () => {
      const box = input.current;
      if (box && box.selectionStart === box.selectionEnd && isWhole(box.value)) box.select();
    },
    leave: () => {
      isUntouched.current = false;
      lookAgain();
      const refusal = entry === undefined ? '' : leavingMessage(entry, rules, value);
      if (refusal) noteRefusal(input.current);
      setMessage(refusal);
      setIsLeft(true);
      if (!refusal || value) setEntry(undefined);
    },
    /** Enter saves the form: not with half a date in it. False where there is one. */
    finish: (): boolean => {
      lookAgain();
      const unfinished = entry ? leavingMessage(entry, rules) : '';
      if (unfinished) setMessage(unfinished);
      return !unfinished;
    },
    /** A whole value from the calendar. */
    choose: (next: string) => {
      const check = rules.check(rules.typed(next));
      const refused = 'message' in check;
      setMessage(refused ? check.message : '');
      if (refused) return;
      setEntry(undefined);
      report(next);
    },
    /** A part of one, to be typed on from there. */
    begin: (begun: string) => {
      input.current?.focus();
      isUntouched.current = false;
      setEntry(begun);
    },
  };
}
