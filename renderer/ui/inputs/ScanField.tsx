import { Loader, Text, TextInput, type TextInputProps } from '@mantine/core';
import { IconBarcode } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';

export interface Scanned {
  text: string;
  /** Nothing was found, or somebody must look: "critical", "warning". Found is "good". */
  color?: 'good' | 'warning' | 'critical';
}

interface ScanFieldProps
  extends Pick<TextInputProps, 'label' | 'placeholder' | 'description' | 'w' | 'mb' | 'size' | 'disabled'> {
  /** Finds what the code stands for, and says whom or what: "Mary Kila, VEL-204822". */
  onScan: (code: string) => Promise<Scanned> | Scanned;
  /** Takes every scan of the page, wherever the keyboard is, except in other fields. */
  everywhere?: boolean;
}

const isField = (element: Element | null) =>
  element instanceof HTMLElement &&
  (element.isContentEditable ||
    element.matches('input:not([type="checkbox"], [type="radio"]), textarea, select'));

/** Dialogs hold the keyboard for themselves. */
const isCovered = (input: HTMLElement) =>
  [...document.querySelectorAll('[aria-modal="true"]')].some(dialog => !dialog.contains(input));

/** For scanners that type like a keyboard and end with Enter, and for people who type the code. */
export function ScanField({ onScan, everywhere = false, ...field }: ScanFieldProps) {
  const [text, setText] = useState('');
  const [waiting, setWaiting] = useState(0);
  const [said, setSaid] = useState<Scanned>();
  const input = useRef<HTMLInputElement>(null);
  const latest = useRef(onScan);
  // One after the other: a scanner is faster than the server, and no scan may be lost or overtake another.
  const queue = useRef(Promise.resolve());
  useEffect(() => {
    latest.current = onScan;
  });

  useEffect(() => {
    if (!everywhere) return;
    const take = (event: KeyboardEvent) => {
      const own = input.current;
      const plain = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
      if (!own || !plain || event.key === ' ' || isField(document.activeElement) || isCovered(own)) return;
      own.focus();
    };
    window.addEventListener('keydown', take, { capture: true });
    return () => window.removeEventListener('keydown', take, { capture: true });
  }, [everywhere]);

  const scan = (code: string) => {
    setText('');
    if (!code)
      return setSaid({
        text: 'Nothing was read. Scan again, or type the code and press Enter.',
        color: 'warning',
      });
    setWaiting(count => count + 1);
    queue.current = queue.current.then(async () => {
      try {
        setSaid(await latest.current(code));
      } catch (error) {
        setSaid({ text: `${code}: ${apiErrorMessage(error)}`, color: 'critical' });
      }
      setWaiting(count => count - 1);
    });
  };

  return (
    <div>
      <TextInput
        {...field}
        ref={input}
        aria-label={field.label ? undefined : field.placeholder}
        value={text}
        autoComplete="off"
        spellCheck={false}
        leftSection={<IconBarcode size={18} />}
        rightSection={waiting > 0 && <Loader size={14} />}
        onChange={event => setText(event.currentTarget.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter') return;
          // Inside a form the scanner's Enter must not save what is half filled in.
          event.preventDefault();
          // Read from the field: the last characters may not be drawn yet.
          scan(event.currentTarget.value.trim());
        }}
      />
      <Text role="status" size="sm" mt={4} c={`${said?.color ?? 'good'}.8`}>
        {said?.text}
      </Text>
    </div>
  );
}
