/*
 * Asks for one department and, where the patient is already looked after elsewhere, whether to
 * co-manage or transfer. The answers live in the inner dialog, which exists only while the modal
 * is open; the rules for first answers, for crossing departments and for the final decision come
 * from assignDepartmentRules. Choices flow up through one answer function, and confirming turns
 * them into a decision for the caller. Nothing here saves or closes: the caller does both, and
 * reports progress back through busy.
 */
import { Alert, Button, Radio, Select, Stack, Text } from '@mantine/core';
import { Fragment, useEffect, useRef, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { Dialog } from '#ui/dialogs/Dialog';
import {
  crossesDepartments,
  type DepartmentAnswers,
  type DepartmentDecision,
  decisionOf,
  type ExistingDepartment,
  firstAnswers,
  NO_DEPARTMENT,
  type ServedDepartment,
} from './assignDepartmentRules';
import './assign.css';

export type {
  DepartmentDecision,
  ExistingDepartment,
  ServedDepartment,
} from './assignDepartmentRules';

/**
 * Departments may arrive after the dialog has opened. Until then loading keeps the choices hidden
 * and the confirm button disabled.
 */
interface AssignDepartmentModalProps {
  isOpen: boolean;
  patientName?: string;
  clinicianName?: string;
  /** Where the clinician works. */
  departments?: readonly ServedDepartment[];
  /** Where the patient is looked after already. */
  existingDepartments?: readonly ExistingDepartment[];
  /**
   * Part of what identifies the question, so changing it while the dialog is open discards the
   * answers given so far.
   */
  preferredDepartmentId?: string;
  loading?: boolean;
  /** What has to be known of the departments: that they are an old copy, or may not be all. */
  notice?: React.ReactNode;
  /** Why the departments are not known: without them nothing can be chosen. */
  failure?: React.ReactNode;
  busy?: boolean;
  /**
   * Counts as true when left out, so a caller that needs a department must pass false. A failure
   * overrides it.
   */
  allowOffAssignment?: boolean;
  /** "appointment": the patient joins the department only at check-in. */
  context?: 'assign' | 'appointment';
  title?: string;
  confirmLabel?: string;
  /**
   * Called with the complete decision. The dialog stays open afterwards until the caller sets
   * isOpen to false.
   */
  onConfirm?: (decision: DepartmentDecision) => void;
  onCancel: () => void;
}

/**
 * One shared empty list, so that a missing prop is the same array on each render instead of a new
 * one.
 */
const noneYet: readonly never[] = [];

/** Asks under which department a patient is looked after. The caller acts on the decision, and closes it. */
export function AssignDepartmentModal(props: AssignDepartmentModalProps) {
  // Closing unmounts the inner dialog, and its answers go with it. The next opening starts from
  // the first answers again.
  return props.isOpen ? <AssignDepartmentDialog {...props} /> : null;
}

function AssignDepartmentDialog(props: AssignDepartmentModalProps) {
  const { departments = noneYet, existingDepartments = noneYet, preferredDepartmentId = '' } = props;
  const { loading = false, busy = false, failure, context = 'assign' } = props;
  // When the departments could not be loaded, going without one must not become the way out: the
  // user would be deciding without having seen the choice.
  const allowOffAssignment = (props.allowOffAssignment ?? true) && !failure;
  const question = { departments, existingDepartments, preferredDepartmentId, allowOffAssignment };

  // What was answered to other departments counts no more.
  const asked = JSON.stringify([
    departments.map(({ id }) => id),
    loading,
    preferredDepartmentId,
    allowOffAssignment,
  ]);
  // Answers are stored with the question they were given to. Undefined means that nothing has been
  // touched yet.
  const [given, setGiven] = useState<{ to: string; answers: DepartmentAnswers }>();
  // Answers count only while their question is the current one; otherwise the first answers are
  // worked out afresh. Say the list was empty while loading and then holds a and b: the key
  // differs, so the first answers are taken from the new list in the same render, with no effect
  // to reset state and no moment in which an old choice is shown.
  const answers = given?.to === asked ? given.answers : firstAnswers(question);
  // Merges the change into the answers in force, which may be the first answers. Picking only a
  // mode therefore also keeps the department that was preselected.
  const answer = (change: Partial<DepartmentAnswers>) =>
    setGiven({ to: asked, answers: { ...answers, ...change } });

  // The dialog opens before there is a choice: the focus would stay on its closing cross, and Enter would leave.
  const main = useRef<HTMLButtonElement>(null);
  // Runs on opening and again when loading ends, because the button is disabled while loading and
  // a disabled button cannot take the focus.
  useEffect(() => {
    if (!loading) main.current?.focus();
  }, [loading]);

  // Repeats the conditions of the button, so that a submit arriving by another way does nothing
  // while work is under way, while loading or with no choice made.
  const confirm = () => {
    if (!busy && !loading && answers.chosen) props.onConfirm?.(decisionOf(answers, question));
  };
  // Loading is tested first, so a retry after a failure shows the placeholder rows in place of the
  // old failure.
  const body = () => {
    if (loading) {
      return (
        <>
          <Text size="sm" c="dimmed" role="status">
            Loading departments…
          </Text>
          <SkeletonRows />
        </>
      );
    }
    // Takes the place of the whole form: neither the notice nor any choice is drawn beside it.
    if (failure) return failure;
    return (
      <Stack gap="md">
        {props.notice}
        <Introduction {...props} departments={departments} context={context} />
        <DepartmentChoices
          departments={departments}
          context={context}
          allowOffAssignment={allowOffAssignment}
          value={answers.chosen}
          onChange={chosen => answer({ chosen })}
        />
        {crossesDepartments(answers.chosen, existingDepartments) && (
          <CrossDepartment existing={existingDepartments} answers={answers} onAnswer={answer} />
        )}
      </Stack>
    );
  };
  return (
    <Dialog
      title={props.title ?? 'Assign to a department'}
      closeLabel="Close"
      onClose={props.onCancel}
      onSubmit={confirm}
      busy={busy}
      foot={
        <>
          <Button variant="default" disabled={busy} onClick={props.onCancel}>
            Back
          </Button>
          <Button ref={main} type="submit" disabled={busy || loading || !answers.chosen}>
            {busy ? 'Working…' : (props.confirmLabel ?? 'Confirm')}
          </Button>
        </>
      }
    >
      {body()}
    </Dialog>
  );
}

/**
 * Joins names as a sentence would: "A", "A and B", "A, B and C". The first place is tested before
 * the last, because a single name is both and must not get an "and".
 */
function Names({ of: names }: { of: readonly string[] }) {
  return names.map((name, index) => {
    const before = index === 0 ? '' : index === names.length - 1 ? ' and ' : ', ';
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat and never move
      <Fragment key={index}>
        {before}
        <b>{name}</b>
      </Fragment>
    );
  });
}

type IntroductionProps = Pick<AssignDepartmentModalProps, 'patientName' | 'clinicianName' | 'context'> & {
  departments: readonly ServedDepartment[];
};

/**
 * Says where the clinician works and what the choice will mean. The two contexts need different
 * words, since an appointment changes nothing for the patient until check-in.
 */
function Introduction({ patientName, clinicianName, departments, context }: IntroductionProps) {
  return (
    <Text size="sm">
      {clinicianName ? <b>{clinicianName}</b> : 'This clinician'}
      {departments.length > 0 ? (
        <>
          {' works in '}
          <Names of={departments.map(({ name }) => name)} />.
        </>
      ) : (
        ' has no home department set.'
      )}{' '}
      {context === 'appointment' ? (
        <>
          Pick the department for this appointment — {patientName ? <b>{patientName}</b> : 'the patient'} is
          added to it only when they check in.
        </>
      ) : (
        <>
          Choose where {patientName ? <b>{patientName}</b> : 'this patient'} should be cared for — keeping
          them under a department keeps their record with the right team.
        </>
      )}
    </Text>
  );
}

interface DepartmentChoicesProps {
  departments: readonly ServedDepartment[];
  context: 'assign' | 'appointment';
  allowOffAssignment: boolean;
  value: string;
  onChange: (chosen: string) => void;
}

/**
 * Lists the departments as radio cards, followed by the choice of none if that is allowed. That
 * choice has a value of its own, NO_DEPARTMENT, which keeps it apart from an empty value, where
 * nothing has been chosen and confirming is blocked.
 */
function DepartmentChoices({
  departments,
  context,
  allowOffAssignment,
  value,
  onChange,
}: DepartmentChoicesProps) {
  // Changes only the wording; the values passed to onChange are the same in both contexts.
  const isBooking = context === 'appointment';
  return (
    <>
      <Radio.Group value={value} onChange={onChange} aria-label="Department">
        <Stack gap="xs">
          {departments.map(({ id, name, isHome }) => (
            <Radio.Card key={id} value={id} className="as-choice">
              <Radio.Indicator />
              <span className="as-name">{name}</span>
              {isHome && <Tag color="info">Home</Tag>}
            </Radio.Card>
          ))}
          {allowOffAssignment && (
            <Radio.Card value={NO_DEPARTMENT} className="as-choice">
              <Radio.Indicator />
              <span className="as-name">{isBooking ? 'No department' : 'Assign without a department'}</span>
              <span className="as-note">{isBooking ? 'Not added on check-in' : 'Off-assignment'}</span>
            </Radio.Card>
          )}
        </Stack>
      </Radio.Group>
      {departments.length === 1 && (
        <Text size="xs" c="dimmed">
          This clinician serves in one department.
        </Text>
      )}
      {value === NO_DEPARTMENT && (
        <Alert color="warning">
          {isBooking
            ? 'This appointment won’t add the patient to any department on check-in. You can still assign one later.'
            : 'This patient won’t be linked to any department and won’t appear on a department’s list. Use this only for a quick, one-off assignment.'}
        </Alert>
      )}
    </>
  );
}

interface CrossDepartmentProps {
  existing: readonly ExistingDepartment[];
  answers: DepartmentAnswers;
  /**
   * Takes only the fields that change; the dialog merges them into the rest.
   */
  onAnswer: (change: Partial<DepartmentAnswers>) => void;
}

/**
 * Asks what becomes of the departments the patient is in already. Any mode other than "transfer"
 * is read as co-managing, which takes the patient out of nowhere. Clearing the list of sources
 * stores an empty text, which is turned back into null for the Select.
 */
function CrossDepartment({ existing, answers, onAnswer }: CrossDepartmentProps) {
  // With one existing department the transfer can name it, and no further question is needed. With
  // two or more the text stays general and a list asks which one the patient leaves.
  const [only, ...others] = existing;
  return (
    <div className="as-cross">
      <Text size="sm" mb="xs">
        Already in <b>{existing.map(({ name }) => name).join(', ')}</b>. How should this be handled?
      </Text>
      <Radio.Group
        value={answers.mode}
        onChange={mode => onAnswer({ mode: mode === 'transfer' ? 'transfer' : 'coManage' })}
        aria-label="Already in another department"
      >
        <Stack gap="xs">
          <Radio
            value="coManage"
            label={
              <>
                <b>Co-manage</b> — add to this department, keep the current one(s).
              </>
            }
          />
          <Radio
            value="transfer"
            label={
              <>
                <b>Transfer</b> — move out of {others.length > 0 ? 'a department' : <b>{only?.name}</b>} and
                close it there.
              </>
            }
          />
        </Stack>
      </Radio.Group>
      {answers.mode === 'transfer' && others.length > 0 && (
        <Select
          mt="xs"
          aria-label="Department to transfer from"
          placeholder="Select a department to transfer from…"
          data={existing.map(({ departmentId, name }) => ({
            value: departmentId,
            label: `Transfer from ${name}`,
          }))}
          value={answers.transferFromId || null}
          onChange={transferFromId => onAnswer({ transferFromId: transferFromId ?? '' })}
          clearable
        />
      )}
    </div>
  );
}
