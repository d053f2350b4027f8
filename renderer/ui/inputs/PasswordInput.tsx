import { ActionIcon, TextInput, type TextInputProps } from '@mantine/core';
import { IconEye, IconEyeOff } from '@tabler/icons-react';
import { type CSSProperties, type Ref, useState } from 'react';
import { roomForButton } from './passwordPadding';

interface PasswordInputProps extends Omit<TextInputProps, 'style' | 'type' | 'rightSection'> {
  wrapperStyle?: CSSProperties;
  /** Style of the text box itself. */
  style?: CSSProperties;
  inputRef?: Ref<HTMLInputElement>;
  /** What the button shows and hides, where the placeholder reads badly after "Show". */
  what?: string;
}

/** A password box with a button that shows what was typed. */
export function PasswordInput({ wrapperStyle, style, inputRef, what, ...field }: PasswordInputProps) {
  const [shown, setShown] = useState(false);
  const verb = shown ? 'Hide' : 'Show';
  const named = what || field.placeholder || field['aria-label'] || 'password';
  const Eye = shown ? IconEyeOff : IconEye;
  return (
    <TextInput
      w="100%"
      {...field}
      ref={inputRef}
      type={shown ? 'text' : 'password'}
      style={wrapperStyle}
      styles={{ input: roomForButton(style) }}
      rightSectionWidth={40}
      rightSection={
        <ActionIcon
          aria-label={`${verb} ${named}`}
          title={`${verb} password`}
          disabled={field.disabled}
          onClick={() => setShown(!shown)}
        >
          <Eye size={18} />
        </ActionIcon>
      }
    />
  );
}
