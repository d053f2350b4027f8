import { Text } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { birthDayText, gestationOn, termOf } from '#core/clinical/pregnancy';
import { formatDay, today } from '#core/kit/dates';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { InlineForm } from '#ui/record/InlineForm';
import {
  beganBefore,
  checkPregnancy,
  datesApart,
  datesContradict,
  EMPTY_PREGNANCY,
  pregnancyBody,
  type RegisterForm,
  termBy,
  weeksText,
} from './maternityRules';

interface RegisterPregnancyFormProps {
  departmentId: string;
  enrolmentId: string;
  patientId: string;
  onClose: () => void;
  onSaved: () => void;
}

const weeksBy = (term: string) => {
  const gestation = gestationOn(term, today());
  return gestation ? weeksText(gestation) : 'not pregnant yet';
};

/** Every contact hangs on the weeks: they stand there before anything is saved. */
export function RegisterPregnancyForm({
  departmentId,
  enrolmentId,
  patientId,
  onClose,
  onSaved,
}: RegisterPregnancyFormProps) {
  const { name = '', lastBirthAt = '', lastBirthIsOnOrBefore } = usePatientRecord(patientId).data ?? {};
  const draft = useDraft<RegisterForm, unknown>({
    first: EMPTY_PREGNANCY,
    check: checkPregnancy,
    save: async form => {
      // It is how the wrong one of two namesakes becomes pregnant.
      const isMeant =
        !beganBefore(termBy(form), lastBirthAt) ||
        (await askPerson({
          title: `Is this ${name}?`,
          message: `She gave birth ${birthDayText(lastBirthAt, lastBirthIsOnOrBefore)}, after this pregnancy would have begun.`,
          confirmLabel: 'Register it anyway',
          cancelLabel: 'Look again',
        }));
      if (!isMeant) throw new Error('Nothing was registered. Check whose record this is, and the dates.');
      return departmentWorkspaceService.registerPregnancy(departmentId, enrolmentId, pregnancyBody(form));
    },
    done: false,
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { values, change } = draft;
  const term = termBy(values);
  return (
    <InlineForm draft={draft} submit="Register pregnancy" onClose={onClose}>
      <div className="pg-register">
        <DateInput
          label="LMP"
          {...draft.field('lmp')}
          onChange={event => change({ lmp: event.target.value, counts: '' })}
        />
        <DateInput
          label="or EDD"
          max=""
          {...draft.field('edd')}
          onChange={event => change({ edd: event.target.value, counts: '' })}
        />
        <NumberField
          label="Gravida"
          placeholder="Gravida"
          min={1}
          max={25}
          decimals={0}
          {...draft.field('gravida')}
        />
        <NumberField label="Para" placeholder="Para" min={0} max={24} decimals={0} {...draft.field('para')} />
      </div>
      {datesContradict(values) && (
        <SegmentChoice
          label={`The two dates differ by ${datesApart(values)} days. Which one counts?`}
          required
          options={[
            { value: 'lmp', label: `Last period: ${weeksBy(termOf(values.lmp))} today` },
            { value: 'edd', label: `Expected delivery: ${weeksBy(values.edd)} today` },
          ]}
          value={values.counts || null}
          onChange={counts => change({ counts: (counts ?? '') as RegisterForm['counts'] })}
          error={draft.field('counts').error as string | undefined}
        />
      )}
      {term && (
        <Text size="sm" my="sm" role="status">
          Today: <b>{weeksBy(term)}</b>. Expected delivery <b>{formatDay(term)}</b>.
        </Text>
      )}
    </InlineForm>
  );
}
