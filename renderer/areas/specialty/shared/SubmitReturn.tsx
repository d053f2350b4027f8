import { Alert, Button, Checkbox, Textarea, TextInput } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import type { Month } from '#areas/departments/services/workspace/clinics';
import type { Fields } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { monthText, type ReturnState } from './monthlyReturnRules';
import type { ManualFigure, MonthlyReturnProps, ReturnWords } from './returnWords';

interface SubmitReturnProps extends MonthlyReturnProps {
  words: ReturnWords;
  month: Month;
  state: ReturnState;
  /** Who reports, kept when another month is chosen. */
  officer: { officer: string; designation: string };
  reload: { reload: () => Promise<void> };
  onTold: (told: string) => void;
}

interface ReportForm {
  officer: string;
  designation: string;
  note: string;
  narrative: string;
  manual: Readonly<Record<string, number | ''>>;
  accepted: boolean;
}

const figuresOf = (manual: ReportForm['manual']) =>
  Object.fromEntries(Object.entries(manual).filter(([, value]) => value !== ''));

/** The version before this one holds what the records can't count: it need not be typed again. */
const known = (figures: readonly ManualFigure[] = [], before: Fields = {}): ReportForm['manual'] =>
  Object.fromEntries(
    figures.map(({ key }) => [key, typeof before[key] === 'number' ? (before[key] as number) : '']),
  );

export function SubmitReturn(props: SubmitReturnProps) {
  const { state, anyTime } = props;
  const { submitted, changed, maySubmit, hasEnded } = state;
  const [sent, setSent] = useState({ times: 0, note: '' });
  /** What somebody has typed can be wrong although no record has changed. */
  const [correcting, setCorrecting] = useState('');
  const version = `${monthText(props.month)} ${submitted?.version}`;
  if (!maySubmit)
    return hasEnded && !submitted ? (
      <Alert color="gray">The Department Admin (or a member with export access) submits the report.</Alert>
    ) : null;
  const isOffered = anyTime || (hasEnded && (!submitted || changed.length > 0 || correcting === version));
  const isTyped = Boolean(props.manual?.length) || props.narrative;
  if (!isOffered && hasEnded && isTyped && submitted && !submitted.approvedAt)
    return (
      <Button variant="default" onClick={() => setCorrecting(version)}>
        Correct what was typed…
      </Button>
    );
  // What was submitted is unsaved no more: the next version begins with a form of its own.
  return isOffered && state.report ? (
    <ReturnForm
      key={sent.times}
      {...props}
      lastNote={anyTime ? sent.note : ''}
      onSent={note => setSent({ times: sent.times + 1, note })}
    />
  ) : null;
}

interface ReturnFormProps extends SubmitReturnProps {
  /** Stays for the next version where months are sent again and again. */
  lastNote: string;
  onSent: (note: string) => void;
}

function ReturnForm(props: ReturnFormProps) {
  const { departmentId, month, state, officer, words, submit, reload, onTold, onSent } = props;
  const { submitted, gaps } = state;
  const latest = state.versions[0] ?? submitted;
  const lookedAgain = useRef<Promise<void>>(undefined);
  const draft = useDraft<ReportForm, Partial<Fields>>({
    first: {
      officer: officer.officer || latest?.officer || '',
      designation: officer.designation || latest?.designation || '',
      note: props.lastNote,
      narrative: latest?.narrative ?? '',
      manual: known(props.manual, latest?.manual),
      accepted: false,
    },
    save: form =>
      submit(departmentId, {
        ...month,
        reportingOfficerName: form.officer.trim(),
        designation: form.designation.trim(),
        ...(props.note && form.note.trim() && { note: form.note.trim() }),
        ...(props.narrative && { narrative: form.narrative }),
        ...(props.manual && { manual: figuresOf(form.manual) }),
        acknowledgeIssues: gaps.length > 0 && form.accepted,
      }),
    done: false,
    // After a refusal too: the gaps that have to be accepted may be new.
    reload: {
      reload: () => {
        lookedAgain.current = reload.reload();
        return lookedAgain.current;
      },
    },
    onDone: answer => {
      onTold(words.submitted(answer));
      void lookedAgain.current?.then(() => onSent(draft.values.note));
    },
  });
  const { values, field } = draft;
  useEffect(() => {
    Object.assign(officer, { officer: values.officer, designation: values.designation });
  }, [officer, values.officer, values.designation]);
  const isNamed = values.officer.trim().length > 1 && values.designation.trim().length > 1;
  const title = words.form(submitted);
  return (
    <PageCard title={title} tools={<b>{monthText(month)}</b>}>
      <form className="mr-form" aria-label={title} onSubmit={draft.submit} noValidate>
        <ActionError of={draft} />
        <TextInput label="Reporting officer" maxLength={150} {...field('officer')} />
        <TextInput
          label="Designation"
          placeholder="e.g. Nurse Manager"
          maxLength={150}
          {...field('designation')}
        />
        {props.manual?.map(({ key, label, hint }) => (
          <NumberField
            key={key}
            label={label}
            description={hint}
            placeholder="—"
            min={0}
            decimals={0}
            value={values.manual[key] ?? ''}
            onChange={value => draft.change({ manual: { ...values.manual, [key]: value } })}
          />
        ))}
        {props.narrative && (
          <Textarea label="Narrative" autosize minRows={3} maxLength={4000} {...field('narrative')} />
        )}
        {props.note && (
          <Textarea label="Note (optional)" autosize minRows={2} maxLength={2000} {...field('note')} />
        )}
        {gaps.length > 0 && <Checkbox label={words.gaps(gaps.length)} {...draft.tick('accepted')} />}
        <Button
          type="submit"
          loading={draft.busy}
          disabled={!isNamed || (gaps.length > 0 && !values.accepted)}
        >
          {words.submit(submitted)}
        </Button>
        {words.follows(submitted) && <small>{words.follows(submitted)}</small>}
      </form>
    </PageCard>
  );
}
