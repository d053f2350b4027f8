import { useState } from 'react';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { answerText } from '../services/answerText';
import type { ClinicalFormDefinition, FormAnswers } from '../services/formDefinition';
import { answerOf, takesAnswer } from '../services/formRules';
import { CustomFormRenderer } from './CustomFormRenderer';
import { haveChanged } from './form/formLayout';
import type { CustomFormRendererProps } from './formTypes';

interface RecordFormProps
  extends Omit<CustomFormRendererProps, 'definition' | 'initialValues' | 'onSubmit' | 'onUnsaved'> {
  /** The part of a record that is filled in here; its codes are the names of the record's fields. */
  definition: ClinicalFormDefinition;
  /** The record as it stands now. */
  record: FormAnswers;
  /** Looks at it once more before saving: where a colleague has changed the same, the person chooses. */
  read?: () => Promise<FormAnswers>;
  /** Gets what was changed here, and nothing else. */
  onSave: (changes: Record<string, unknown>) => Promise<unknown>;
}

/** The definition's fields of a record; what nobody has answered is missing. */
function partOf({ fields }: ClinicalFormDefinition, record: FormAnswers): FormAnswers {
  const answers = fields.filter(takesAnswer).map(({ code }) => [code, answerOf(record, code)] as const);
  return Object.fromEntries(answers.filter(([, answer]) => answer !== undefined && answer !== null));
}

/**
 * One part of a record that others write to as well. As long as nothing is typed it follows them; what is typed stays,
 * whatever arrives, and only that is saved.
 */
export function RecordForm({ definition, record, read, onSave, onValuesChange, ...form }: RecordFormProps) {
  const now = partOf(definition, record);
  const [start, setStart] = useState({ answers: now, round: 0 });
  const [answers, setAnswers] = useState(now);
  const [isUnsaved, setIsUnsaved] = useState(false);
  if (!isUnsaved && haveChanged(start.answers, now)) {
    // What was just saved stands there already: drawing it anew would take the place from whoever goes on.
    const isSame = !haveChanged(answers, now);
    setStart({ answers: now, round: isSame ? start.round : start.round + 1 });
  }
  const save = async (data: FormAnswers) => {
    const changed = (before: FormAnswers, after: FormAnswers) =>
      Object.fromEntries(
        definition.fields
          .filter(takesAnswer)
          .map(({ code }) => [code, answerOf(before, code), answerOf(after, code)] as const)
          .filter(([code, one, other]) => haveChanged({ [code]: one }, { [code]: other }))
          .map(([code, , answer]) => [code, answer === '' ? null : (answer ?? null)]),
      );
    const yours = changed(start.answers, data);
    if (!read) return onSave(yours);
    const theirs = partOf(definition, await read());
    const { chosen } = await settleMeanwhile<FormAnswers>(
      start.answers,
      { ...theirs, ...yours },
      {
        read: async () => theirs,
        onlyClashes: true,
        parts: definition.fields.filter(takesAnswer).map(field => ({
          label: field.label,
          fields: [field.code],
          text: values => answerText(field, answerOf(values, field.code)),
        })),
      },
    );
    return onSave(changed(theirs, chosen));
  };
  return (
    <CustomFormRenderer
      key={start.round}
      withHeader={false}
      {...form}
      definition={definition}
      initialValues={start.answers}
      onUnsaved={setIsUnsaved}
      onValuesChange={(values, worked) => {
        setAnswers(values);
        onValuesChange?.(values, worked);
      }}
      onSubmit={({ data }) => save(data)}
    />
  );
}
