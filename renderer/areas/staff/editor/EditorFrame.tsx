import { ActionIcon, Button, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { Draft } from '#ui/dialogs/useDraft';
import { PageHeader } from '#ui/page/PageHeader';
import type { StaffForm } from './staffForm';
import './staff-editor.css';

interface EditorFrameProps {
  title: string;
  sub?: string;
  draft: Draft;
  /** What has still to be entered. */
  missing: readonly [keyof StaffForm, string][];
  /** Without it the record can only be read. */
  submit?: string;
  onBack: () => void;
  children: ReactNode;
}

/** Selects, dates and texts mark their box with the field's name; the nurse's cards are parts of their own. */
function goTo(form: Element | null, name: string) {
  const box = form?.querySelector<HTMLElement>(`[data-path="${name}"], [data-part="${name}"]`);
  box?.scrollIntoView({ block: 'center' });
  box?.focus({ preventScroll: true });
}

export function BackToStaff({ onClick }: { onClick: () => void }) {
  return (
    <ActionIcon variant="default" size="lg" aria-label="Back to the staff" onClick={onClick}>
      <IconArrowLeft size={18} />
    </ActionIcon>
  );
}

/** The page of a form about a member of staff: its foot says what is missing, and stays in sight. */
export function EditorFrame({ title, sub, draft, missing, submit, onBack, children }: EditorFrameProps) {
  const leave = () => draft.leave(onBack);
  return (
    <>
      <PageHeader title={title} detail={sub ?? ''} back={<BackToStaff onClick={leave} />} />
      <form
        className="sed"
        onSubmit={submit ? draft.submit : event => event.preventDefault()}
        noValidate
        aria-label={title}
      >
        <div className="sed-fields" inert={draft.busy}>
          {children}
        </div>
        <footer>
          {draft.error ? (
            <Text size="sm" c="critical.7" role="alert" flex={1}>
              {draft.error}
            </Text>
          ) : !submit ? (
            <span>The hospital's administrators change this record.</span>
          ) : (
            <span>
              {missing.length > 0 && 'Still missing: '}
              {missing.map(([name, label], place) => (
                <span key={name}>
                  {place > 0 && ', '}
                  <button type="button" onClick={event => goTo(event.currentTarget.closest('form'), name)}>
                    {label}
                  </button>
                </span>
              ))}
            </span>
          )}
          <Button variant="default" onClick={leave} disabled={draft.busy}>
            {submit ? 'Cancel' : 'Close'}
          </Button>
          {submit && (
            <Button type="submit" loading={draft.busy}>
              {submit}
            </Button>
          )}
        </footer>
      </form>
    </>
  );
}
