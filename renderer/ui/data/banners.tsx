import { Alert } from '@mantine/core';
import { IconAlertTriangle, IconCheck } from '@tabler/icons-react';
import { type FormEvent, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { describePolicyError } from '#core/access/policyErrors';
import type { Meanwhile } from '../dialogs/meanwhileRules';
import { type Problems, useDraft } from '../dialogs/useDraft';
import { lieOverRows } from './lieOverRows';
import { type ActionOptions, useAction } from './useAction';
import { type LoadedState, type LoadRequest, useLoaded } from './useLoaded';
import './banners.css';

/** Where the views of a console say what failed and what is done. */
export interface Banners {
  setError: (text: string) => void;
  setNotice: (text: string) => void;
}

/** The two banners of a console, above whichever view is open. */
export function useBanners() {
  const [error, setError] = useState('');
  const [notice, setNotice] = useState('');
  const clear = useCallback(() => {
    setError('');
    setNotice('');
  }, []);
  return { error, notice, setError, setNotice, clear };
}

/** They stay in sight while the view scrolls; a notice waits until no error is shown. */
export const ShownBanners = ({ of }: { of: ReturnType<typeof useBanners> }) =>
  of.error || of.notice ? <Shown of={of} /> : null;

function Shown({ of: { error, notice, setError, setNotice } }: { of: ReturnType<typeof useBanners> }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (place.current ? lieOverRows(place.current) : undefined), []);
  return (
    <div ref={place} className="ui-banners">
      {error ? (
        <Alert
          role="alert"
          color="red"
          icon={<IconAlertTriangle size={18} />}
          withCloseButton
          closeButtonLabel="Close message"
          onClose={() => setError('')}
        >
          {error}
        </Alert>
      ) : (
        <Alert
          role="status"
          color="green"
          icon={<IconCheck size={18} />}
          withCloseButton
          closeButtonLabel="Close message"
          onClose={() => setNotice('')}
        >
          {notice}
        </Alert>
      )}
    </div>
  );
}

interface Telling {
  /** How a failure is worded. */
  describe?: (error: unknown) => string;
}

/** The banner says why; the place itself only what is missing. */
const SAID_ABOVE = new Error('');

/** `useLoaded` whose failure is told in the banner, too. */
export function useBannerLoad<T>(
  setError: Banners['setError'] | undefined,
  { describe = describePolicyError, ...request }: LoadRequest<T> & Telling,
): LoadedState<T> {
  const loaded = useLoaded(request);
  const { error, data } = loaded;
  const latest = useRef(describe);
  const hasTold = useRef(false);
  useEffect(() => {
    latest.current = describe;
  });
  useEffect(() => {
    if (error) setError?.(latest.current(error));
    else if (hasTold.current) setError?.('');
    hasTold.current = Boolean(error);
  }, [error, setError]);
  return error && setError ? { ...loaded, data, error: SAID_ABOVE } : loaded;
}

/** `useAction` that answers what the banner says once it is done. */
export function useBannerAction<Args extends readonly unknown[]>(
  { setError, setNotice }: Banners,
  act: (...args: Args) => Promise<unknown>,
  { describe = describePolicyError, ...options }: Omit<ActionOptions<unknown>, 'done'> & Telling = {},
) {
  return useAction(act, {
    ...options,
    done: false,
    onDone: (notice, waits) => {
      setError('');
      if (typeof notice === 'string') setNotice(notice);
      options.onDone?.(notice, waits);
    },
    onFailed: error => {
      setError(describe(error));
      options.onFailed?.(error);
    },
  });
}

interface BannerDraftOptions<Form> extends ActionOptions<unknown>, Telling {
  first: Form;
  check?: (form: Form) => Problems<Form>;
  /** Answers what the banner says once it is saved. */
  save: (form: Form) => Promise<unknown>;
  /** As `useDraft` takes it. */
  meanwhile?: Meanwhile<Form>;
}

/** `useDraft` that tells in the banners what is wrong and what is done; without any it tells it in its place. */
export function useBannerDraft<Form extends object>(
  banners: Banners | undefined,
  { describe = describePolicyError, ...options }: BannerDraftOptions<Form>,
) {
  const draft = useDraft<Form, unknown>({
    ...options,
    done: banners ? false : options.done,
    onDone: (notice, waits) => {
      banners?.setError('');
      if (typeof notice === 'string') banners?.setNotice(notice);
      options.onDone?.(notice, waits);
    },
    onFailed: error => {
      banners?.setError(describe(error));
      options.onFailed?.(error);
    },
  });
  if (!banners) return draft;
  return {
    ...draft,
    error: '',
    submit: (event?: FormEvent<HTMLFormElement>) => {
      const [wrong] = Object.values(options.check?.(draft.values) ?? {}).filter(Boolean);
      if (typeof wrong === 'string') banners.setError(wrong);
      draft.submit(event);
    },
  };
}
