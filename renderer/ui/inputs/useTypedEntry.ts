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

/** Where nothing fits what is typed would be dropped without a word, and the former time or day be saved. */
const hasNoRoom = ({ value, maxLength, selectionStart }: HTMLInputElement): boolean =>
  selectionStart === value.length || value.length >= maxLength;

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
  useLayoutEffect(() => {
    if (caret.current !== undefined) input.current?.setSelectionRange(caret.current, caret.current);
    caret.current = undefined;
  });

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
        if (isUntouched.current && input.current && hasNoRoom(input.current)) input.current.select();
      });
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
