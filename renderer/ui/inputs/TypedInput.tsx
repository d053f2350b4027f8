import { TextInput, type TextInputProps } from '@mantine/core';
import type { CSSProperties, ReactNode } from 'react';
import type { EntryChange, EntryRules } from './typedEntry';
import { useTypedEntry } from './useTypedEntry';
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

/** A text box that reports only whole, valid values, and says why it refused an entry. */
export function TypedInput(props: TypedInputProps) {
  const { picker, inputStyle, value, onChange, asks, rules, ...field } = props;
  const { name, error, onFocus, onBlur, ...box } = field;
  const typed = useTypedEntry({ name, value: value ?? '', onChange, asks, rules });
  const { message, question } = typed;
  return (
    <div className="date-input">
      <TextInput
        {...box}
        ref={typed.input}
        name={name}
        value={typed.shown}
        inputMode="numeric"
        autoComplete="off"
        title={message || undefined}
        error={
          message ? (
            <span role="alert">{message}</span>
          ) : (
            error ||
            (question && (
              <span role="alert" className="number-choice">
                {question}{' '}
                <button type="button" onClick={typed.agree}>
                  Yes
                </button>
              </span>
            ))
          )
        }
        {...(typed.isOpen && { 'data-unread': true })}
        styles={{ input: inputStyle }}
        onFocus={event => {
          typed.enter();
          onFocus?.(event);
        }}
        onChange={event => typed.type(event.currentTarget.value, event.currentTarget.selectionStart)}
        onClick={typed.place}
        onPaste={typed.pasteOver}
        onKeyDown={event => {
          if (event.key === 'Enter' && !typed.finish()) event.preventDefault();
          if (/^(Arrow|Home|End)/.test(event.key)) typed.place();
          const isTyped = /^[^\p{L}]$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
          if (isTyped && !field.readOnly && typed.typeOver(event.key)) event.preventDefault();
        }}
        onBlur={event => {
          typed.leave();
          onBlur?.(event);
        }}
        rightSection={picker?.(typed.choose, typed.begin)}
      />
    </div>
  );
}
