import { ActionIcon, Button } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import { type ReactNode, useCallback, useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { useInSight } from '#ui/data/useInSight';
import type { LoadedState } from '#ui/data/useLoaded';
import './facility-settings.css';

interface SaveOptions {
  /** Said when the server gives no reason. */
  failed: string;
  onFailed?: () => void;
}

/**
 * Saves one setting by itself. `save` answers what is said afterwards, right under the setting: whoever changes one of
 * ten has to see which of them it was.
 */
export function useSettingSave<Args extends readonly unknown[]>(
  save: (...args: Args) => Promise<string>,
  { failed, onFailed }: SaveOptions,
) {
  const [done, setDone] = useState('');
  const { run, busy, error, clearError } = useAction(save, {
    failed,
    done: false,
    onDone: setDone,
    onFailed,
  });
  const clear = useCallback(() => {
    setDone('');
    clearError();
  }, [clearError]);
  return {
    busy,
    error,
    done,
    clear,
    run: (...args: Args) => {
      setDone('');
      return run(...args);
    },
  };
}
export type SettingSave = Pick<ReturnType<typeof useSettingSave>, 'error' | 'done'>;

export function SettingOutcome({ of: { error, done } }: { of: SettingSave }) {
  const place = useInSight<HTMLParagraphElement>(error || done);
  if (!error && !done) return null;
  return (
    <p
      ref={place}
      role={error ? 'alert' : 'status'}
      className="fs-outcome"
      data-failed={error ? true : undefined}
    >
      {error || done}
    </p>
  );
}

interface NotLoadedProps {
  of: Pick<LoadedState<unknown>, 'reload' | 'refreshing'>;
  /** What could not be loaded, as a sentence. */
  children: ReactNode;
}

/** Stands under a setting that nobody knows at the moment. */
export const NotLoaded = ({ of, children }: NotLoadedProps) => (
  <p role="alert" className="fs-outcome" data-failed>
    {children}{' '}
    <Button variant="subtle" size="compact-xs" loading={of.refreshing} onClick={of.reload}>
      Try again
    </Button>
  </p>
);

interface SettingProps {
  name: ReactNode;
  /** What it does, in one line. */
  hint?: ReactNode;
  /** What only those need who are about to change it; opened by a button beside the name. */
  about?: ReactNode;
  save?: SettingSave;
  /** Under the whole line. */
  below?: ReactNode;
  children?: ReactNode;
}

/** One line of a card of settings: its name, what changes it, and what came of the last change. */
export function Setting({ name, hint, about, save, below, children }: SettingProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <li>
      <div>
        <b>{name}</b>
        {about && (
          <ActionIcon
            size="sm"
            aria-label={`About: ${typeof name === 'string' ? name : 'this setting'}`}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            <IconInfoCircle size={15} />
          </ActionIcon>
        )}
        {hint && <small>{hint}</small>}
      </div>
      <span>{children}</span>
      {isOpen && <p className="fs-about">{about}</p>}
      {below}
      {save && <SettingOutcome of={save} />}
    </li>
  );
}

export const SettingList = ({ children }: { children: ReactNode }) => <ul className="fs-list">{children}</ul>;
