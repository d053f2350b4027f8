import { Checkbox, Group, Radio, Select, Text, Textarea, TextInput } from '@mantine/core';
import { DateInput } from '../inputs/DateInput';
import { DateTimeInput } from '../inputs/DateTimeInput';
import { MoneyInput } from '../inputs/MoneyInput';
import { NumberField } from '../inputs/NumberField';
import { StaffSearch } from '../inputs/StaffSearch';
import { askedNow, type Question, type Questions } from './questions';
import type { useDraft } from './useDraft';

const LABELS: Record<Question['kind'], string> = {
  reason: 'Reason',
  note: 'Notes',
  text: 'Text',
  date: 'Date',
  dateTime: 'Date and time',
  person: 'Person',
  choice: 'Choice',
  number: 'Number',
  check: 'Yes',
};

/** More than these are quicker found in a list that can be searched. */
const SHOWN_CHOICES = 5;

type EnteredDraft = ReturnType<typeof useDraft<Record<string, unknown>, unknown>>;

/** One field for each question; for steps, imports and other acts that ask a few things. */
export function QuestionFields({ questions, draft }: { questions: Questions; draft: EnteredDraft }) {
  return Object.entries(askedNow(questions, draft.values)).map(([name, question]) => (
    <OneField key={name} name={name} question={question} draft={draft} />
  ));
}

interface OneFieldProps {
  name: string;
  question: Question;
  draft: EnteredDraft;
}

function OneField({ name, question, draft }: OneFieldProps) {
  const { kind, label = LABELS[kind], hint, placeholder, required } = question;
  const field = {
    ...draft.field(name),
    label,
    description: hint,
    placeholder,
    withAsterisk: required ?? (kind !== 'note' && kind !== 'check'),
    mb: 'md',
  };
  switch (question.kind) {
    case 'reason':
    case 'note':
      return (
        <>
          <Textarea {...field} value={String(field.value)} autosize minRows={3} maxRows={8} />
          <Missing text={String(field.value)} least={question.min} />
        </>
      );
    case 'text':
      return <TextInput {...field} value={String(field.value)} />;
    case 'date':
      return <DateInput {...field} value={String(field.value)} min={question.min} max={question.max} />;
    case 'dateTime':
      return <DateTimeInput {...field} value={String(field.value)} min={question.min} max={question.max} />;
    case 'person':
      return (
        <StaffSearch
          {...field}
          placeholder={placeholder ?? 'Search staff by name'}
          staffRole={question.staffRole}
          value={(field.value as typeof question.first) ?? null}
        />
      );
    case 'number':
      return question.isMoney ? (
        <MoneyInput {...field} value={field.value as number | string} />
      ) : (
        <NumberField {...field} value={field.value as number | string} unit={question.unit} />
      );
    case 'check':
      return <Checkbox {...draft.tick(name as never)} label={label} description={hint} mb="md" />;
    case 'choice':
      return question.options.length > SHOWN_CHOICES ? (
        <Select {...field} value={String(field.value)} data={[...question.options]} searchable clearable />
      ) : (
        <Radio.Group {...field} value={String(field.value)}>
          <Group gap="md" mt={4}>
            {question.options.map(option => (
              <Radio key={option.value} {...option} />
            ))}
          </Group>
        </Radio.Group>
      );
  }
}

/** How much is still to be written, before anybody is refused for it. */
function Missing({ text, least = 0 }: { text: string; least?: number }) {
  const typed = text.trim().length;
  if (least < 2 || typed >= least) return null;
  return (
    <Text size="xs" c="gray.7" mt={-8} mb="md">
      At least {least} characters ({typed}/{least})
    </Text>
  );
}
