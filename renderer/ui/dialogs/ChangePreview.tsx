import { Alert, Box, Button, Group } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ActionError } from '../data/ActionError';
import { type Banners, useBannerDraft, useBannerLoad } from '../data/banners';
import { Loaded } from '../data/Loaded';
import type { ActionOptions } from '../data/useAction';
import { holdsRefusedEntry } from '../inputs/typedEntry';
import { QuestionFields } from './QuestionFields';
import { type Answers, answersOf, checkAnswers, firstAnswers, type Questions } from './questions';

interface ChangePreviewProps<Change, Preview, Ask extends Questions> extends ActionOptions<unknown> {
  /** What would be applied. As soon as it is another one, its preview is void. */
  of: Change;
  /** Asks the server what would happen; it changes nothing. */
  check: (change: Change, signal: AbortSignal) => Promise<Preview>;
  /** Without it the preview only informs, beside a form that saves by itself. */
  apply?: (change: Change, answers: Answers<Ask>, preview: Preview) => Promise<unknown>;
  /** The word on the button that applies it: "Save scheme". It may say what comes of it. */
  submit?: string | ((preview: Preview) => string);
  /** Asked before it is applied; a reason when left out. */
  ask?: Ask;
  /** Why it can't be applied as it stands. */
  blocked?: (preview: Preview) => ReactNode;
  /** Looks by itself while the change is being entered, once `ready`. */
  auto?: boolean;
  /** Enough is entered to look at. */
  ready?: boolean;
  /** Where it tells what failed and what is done, instead of in its place. `apply` then answers the notice. */
  banners?: Banners;
  /** How a failure is worded there. */
  describe?: (error: unknown) => string;
  /** What is typed into the questions, where something else needs it. */
  onTyped?: (entered: Readonly<Record<string, unknown>>) => void;
  /** Beside the button that applies it. */
  onCancel?: () => void;
  /** Says what would happen, with the names of those whom it touches. What else is chosen with it stands there, too. */
  children: (preview: Preview) => ReactNode;
}

const REASON = { reason: { kind: 'reason', min: 3 } } as const satisfies Questions;

/** For changes that reach far: first what they would do, then the reason, then the button. */
export function ChangePreview<Change, Preview, const Ask extends Questions = typeof REASON>(
  props: ChangePreviewProps<Change, Preview, Ask>,
) {
  const {
    of,
    check,
    apply,
    submit = 'Apply',
    blocked,
    auto = false,
    ready = true,
    banners,
    onCancel,
    onTyped,
    children,
    ...options
  } = props;
  const questions: Questions = props.ask ?? REASON;
  const change = JSON.stringify(of);
  const [asked, setAsked] = useState<string>();
  const [settled] = useDebouncedValue(change, 400);
  const preview = useBannerLoad(banners?.setError, {
    describe: options.describe,
    choice: [change],
    when: ready && (auto ? settled : asked) === change,
    every: 0,
    load: signal => check(of, signal),
  });
  const draft = useBannerDraft<Record<string, unknown>>(banners, {
    ...options,
    first: firstAnswers(questions),
    check: entered => checkAnswers(questions, entered),
    save: async entered =>
      apply?.(of, answersOf(questions, entered) as Answers<Ask>, preview.data as Preview),
    onFailed: error => {
      // Often somebody else has changed something since: what is shown must be true of now.
      void preview.reload();
      options.onFailed?.(error);
    },
  });

  const { values } = draft;
  const tell = useRef(onTyped);
  useEffect(() => {
    tell.current = onTyped;
  });
  useEffect(() => tell.current?.(values), [values]);

  if (preview.waiting) {
    if (auto) return null;
    return (
      <Button variant="light" disabled={!ready} onClick={() => setAsked(change)}>
        Preview
      </Button>
    );
  }
  return (
    <Loaded from={preview} failed="What this would change could not be found out.">
      {found => {
        const problem = blocked?.(found);
        return (
          <section aria-label="What would change">
            <ActionError of={draft} />
            {children(found)}
            {problem && (
              <Alert
                color="red"
                icon={<IconAlertTriangle size={18} />}
                title="This can’t be saved yet"
                mt="md"
              >
                {problem}
              </Alert>
            )}
            {!problem && apply && (
              <Box mt="md">
                <QuestionFields questions={questions} draft={draft} />
                <Group justify="flex-end" gap="xs">
                  {onCancel && (
                    <Button variant="default" disabled={draft.busy} onClick={() => draft.leave(onCancel)}>
                      Cancel
                    </Button>
                  )}
                  <Button
                    loading={draft.busy}
                    onClick={event => {
                      // A day that was refused as it was typed is none: the change would hold at once.
                      const all = event.currentTarget.closest('section');
                      if (!all || !holdsRefusedEntry(all)) draft.submit();
                    }}
                  >
                    {typeof submit === 'function' ? submit(found) : submit}
                  </Button>
                </Group>
              </Box>
            )}
          </section>
        );
      }}
    </Loaded>
  );
}
