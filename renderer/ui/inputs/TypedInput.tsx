import { TextInput, type TextInputProps } from '@mantine/core';
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import {
  type EntryChange,
  type EntryRules,
  entryChange,
  leavingMessage,
  noteRefusal,
  withWords,
} from './typedEntry';
import './inputs.css';

type FieldProps = Pick<
  TextInputProps,
  | 'label'
  | 'description'
  | 'inputWrapperOrder'
  | 'required'
  | 'disabled'
  | 'readOnly'
  | 'withAsterisk'
  | 'id'
  | 'aria-label'
  | 'w'
  | 'mb'
  | 'size'
  | 'autoFocus'
  | 'onFocus'
  | 'onBlur'
>;

/** What the boxes for dates and times have in common. Fits `draft.field(…)` and `form.getInputProps(…)`. */
export interface TypedFieldProps extends FieldProps {
  name?: string;
  value?: string | null;
  onChange?: (event: EntryChange) => void;
  placeholder?: string;
  /** What the form says about the value; the box's own message comes first. */
  error?: TextInputProps['error'];
  style?: CSSProperties;
  inputStyle?: CSSProperties;
  className?: string;
}

interface TypedInputProps extends TypedFieldProps {
  name: string;
  rules: EntryRules;
  maxLength: number;
  /** What a value makes one ask: it is not sent before somebody has said yes. */
  asks?: (value: string) => string;
  /** At the right of the box: a way to choose the value, or to begin the entry with a part of it. */
  picker?: (choose: (value: string) => void, begin: (entry: string) => void) => ReactNode;
}

const digitsIn = (text: string) => text.replace(/\D/g, '').length;

/** Where the caret belongs after so many digits. */
function placeAfter(text: string, digits: number): number {
  let place = 0;
  for (let left = digits; left > 0 && place < text.length; place++) if (/\d/.test(text[place]!)) left--;
  return place;
}

/** A text box that reports only whole, valid values, and says why it refused an entry. */
export function TypedInput(props: TypedInputProps) {
  const { picker, inputStyle, value: given, onChange, asks, ...field } = props;
  const { name, error, onFocus, onBlur, rules: _, ...box } = field;
  const rules = withWords(props.rules);
  const value = given ?? '';
  const [entry, setEntry] = useState<string>();
  const [isLeft, setIsLeft] = useState(false);
  /** The value that was entered here: what was on record already is asked about no more. */
  const [entered, setEntered] = useState('');
  const [answered, setAnswered] = useState('');
  const question = value && value === entered ? asks?.(value) : '';
  const isAsked = Boolean(question) && question !== answered;
  // Nothing else stands there that could be saved in its place.
  const [message, setMessage] = useState('');
  const isUnread = !value && Boolean(entry) && (message !== '' || leavingMessage(entry!, rules) !== '');
  const input = useRef<HTMLInputElement>(null);
  const caret = useRef<number | undefined>(undefined);
  useLayoutEffect(() => {
    if (caret.current !== undefined) input.current?.setSelectionRange(caret.current, caret.current);
    caret.current = undefined;
  });

  const report = (next: string) => {
    setEntered(next);
    onChange?.(entryChange(name, next));
  };
  const type = (text: string, at: number | null) => {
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

  return (
    <div className="date-input">
      <TextInput
        {...box}
        ref={input}
        name={name}
        value={entry === undefined || (isLeft && value) ? rules.shown(value) : entry}
        inputMode="numeric"
        autoComplete="off"
        title={message || undefined}
        error={
          message ? (
            <span role="alert">{message}</span>
          ) : (
            error ||
            (isAsked && (
              <span role="alert" className="number-choice">
                {question}{' '}
                <button type="button" onClick={() => setAnswered(question!)}>
                  Yes
                </button>
              </span>
            ))
          )
        }
        {...((isUnread || isAsked) && { 'data-unread': true })}
        styles={{ input: inputStyle }}
        onFocus={event => {
          lookAgain();
          setIsLeft(false);
          // What nobody could read stays, with the reason, to be mended.
          if (value || entry === undefined) {
            setEntry(rules.typed(value));
            setMessage('');
          }
          onFocus?.(event);
        }}
        onChange={event => type(event.currentTarget.value, event.currentTarget.selectionStart)}
        onKeyDown={event => {
          if (event.key === 'Enter') lookAgain();
          // Enter saves the form: not with half a date in it.
          const unfinished = event.key === 'Enter' && entry ? leavingMessage(entry, rules) : '';
          if (!unfinished) return;
          event.preventDefault();
          setMessage(unfinished);
        }}
        onBlur={event => {
          lookAgain();
          const refusal = entry === undefined ? '' : leavingMessage(entry, rules, value);
          if (refusal) noteRefusal(input.current);
          setMessage(refusal);
          setIsLeft(true);
          if (!refusal || value) setEntry(undefined);
          onBlur?.(event);
        }}
        rightSection={picker?.(
          next => {
            const check = rules.check(rules.typed(next));
            const refused = 'message' in check;
            setMessage(refused ? check.message : '');
            if (refused) return;
            setEntry(undefined);
            report(next);
          },
          begun => {
            input.current?.focus();
            setEntry(begun);
          },
        )}
      />
    </div>
  );
}
