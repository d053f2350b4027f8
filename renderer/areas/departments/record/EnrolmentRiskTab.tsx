/*
 * Loads a patient's risk sheet, shows the recorded level and lets editors change the factors
 * behind it. The sheet becomes a flat form with one field for each factor code, and on saving it
 * is compared with its earlier state so that just the changed factors are sent. The level is not
 * worked out here: it comes with the sheet, and again in the answer to a save. After a save both
 * the sheet and the enrolment are reloaded.
 */
import { Button, Select } from '@mantine/core';
import { useEffect } from 'react';
import { counted } from '#core/display/counts';
import { formatPhoneForDisplay } from '#core/display/phones';
import { asText, type Fields } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import { patientName } from '#ui/people/patientFacts';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { RiskDefinition, RiskSheet } from '../services/workspace/enrolments';
import { RISK_LEVELS } from '../vocabulary';
import { Part } from './Part';
import type { RecordTabProps } from './recordTabs';
import { changedFactors, type FactorForm, factorForm } from './riskRules';
import { useFormKey } from './useFormKey';

/** What puts a patient at risk; the level follows from it. */
export function EnrolmentRiskTab(props: RecordTabProps) {
  const { departmentId, enrolment } = props;
  const sheet = useLoaded({
    choice: [departmentId, enrolment._id],
    // The signal is passed on so that a request can be cancelled once its answer is no longer
    // wanted.
    load: signal => departmentWorkspaceService.getRiskFactors(departmentId, enrolment._id, signal),
    changes: ['enrolments'],
  });
  // Made from the content of the recorded answers, not from the object, so a reload that brings
  // the same answers gives the same text. Until the sheet has arrived it is the text 'null'.
  const [shown, setTyped] = useFormKey(JSON.stringify(sheet.data?.current ?? null));
  return (
    <Loaded from={sheet} failed="The risk factors could not be loaded.">
      {data => (
        <>
          <div className="de-box">
            <FactList
              facts={[
                ['Date of birth', formatDay(dateOnly(enrolment.dateOfBirth))],
                ['Phone', formatPhoneForDisplay(enrolment.phone)],
                [
                  'Risk level',
                  data.riskLevel ? <RISK_LEVELS.Badge key="risk" of={data.riskLevel} /> : 'None recorded',
                ],
              ]}
            />
          </div>
          <Part title="Risk factors">
            <RiskForm key={shown} {...props} sheet={data} onTyped={setTyped} onSaved={sheet.reload} />
          </Part>
        </>
      )}
    </Loaded>
  );
}

interface RiskFormProps extends RecordTabProps {
  sheet: RiskSheet;
  onTyped: (isTyped: boolean) => void;
  onSaved: () => Promise<void>;
}

/**
 * Draws one row for each definition, whether or not an answer is recorded. The draft's fields are
 * named by factor code, which ties a row, its field and its recorded answer together.
 */
function RiskForm({ departmentId, enrolment, canEdit, onChanged, sheet, onTyped, onSaved }: RiskFormProps) {
  const { definitions } = sheet;
  const draft = useDraft({
    first: factorForm(sheet),
    // `before` is the state the edits are measured against; unless one is passed in, that is the
    // loaded sheet.
    save: async (form: FactorForm, before = factorForm(sheet)) => {
      const changed = changedFactors(definitions, before, form);
      return departmentWorkspaceService.setRiskFactors(departmentId, enrolment._id, changed);
    },
    meanwhile: {
      // Reads the sheet afresh and puts it through `factorForm` too, giving it the same shape as
      // the draft it is held against.
      read: async () =>
        factorForm(await departmentWorkspaceService.getRiskFactors(departmentId, enrolment._id)),
      parts: definitions.map(definition => ({
        label: definition.label,
        fields: [definition.code],
        // Puts a stored or typed value into the words the field shows, such as 'Yes' for 'true'.
        text: (form: FactorForm) => factorText(definition, form[definition.code]),
      })),
      onlyClashes: true,
    },
    // Uses the level in the answer to the save, as `sheet` still holds the one from before. A
    // missing level reads 'none'.
    done: saved =>
      `${patientName(enrolment)}: Saved. Risk level: ${RISK_LEVELS.label(saved.riskLevel) || 'none'}.`,
    reload: [{ reload: onSaved }, { reload: onChanged }],
  });
  useEffect(() => {
    onTyped(draft.unsaved);
    return () => onTyped(false);
  }, [draft.unsaved, onTyped]);
  // Counted with the same comparison that saving uses, so a factor changed and then put back drops
  // out, and at zero the button is disabled.
  const count = Object.keys(changedFactors(definitions, factorForm(sheet), draft.values)).length;
  const rows = definitions.map(definition => {
    // Undefined for a factor never answered, which leaves its badge and date blank.
    const recorded = sheet.current.find(({ factorCode }) => factorCode === definition.code);
    return (
      <div key={definition.code} className="de-factor">
        <span>
          {definition.label} {definition.unit && <small>({definition.unit})</small>}
        </span>
        <Factor definition={definition} field={draft.field(definition.code)} disabled={!canEdit} />
        <span>{recorded?.severity && <RISK_LEVELS.Badge of={recorded.severity} />}</span>
        <small>{recorded?.recordedAt && formatDay(recorded.recordedAt)}</small>
      </div>
    );
  });
  // Readers get the same rows, disabled, with no form around them and so nothing to submit.
  if (!canEdit) return <div className="de-box">{rows}</div>;
  return (
    <form className="de-box" onSubmit={draft.submit} noValidate>
      <ActionError of={draft} />
      {rows}
      <Button type="submit" mt="sm" loading={draft.busy} disabled={count === 0}>
        {count === 0 ? 'No changes' : `Save ${counted(count, 'change')}`}
      </Button>
    </form>
  );
}

interface FactorProps {
  definition: RiskDefinition;
  field: Fields;
  disabled: boolean;
}

/**
 * The values are text because a `Select` works with strings; booleans take this form in the draft
 * as well.
 */
const YES_NO = [
  { value: 'true', label: 'Yes' },
  { value: 'false', label: 'No' },
];

/** As the field itself reads it. */
const factorText = ({ kind, options = [], unit }: RiskDefinition, value: string | number | undefined) => {
  if (value === undefined || value === '') return 'Not recorded';
  if (kind === 'number') return [value, unit].filter(Boolean).join(' ');
  const known = kind === 'boolean' ? YES_NO : options;
  // A value that matches no option is shown as it is stored instead of disappearing.
  return known.find(each => each.value === value)?.label ?? String(value);
};

/**
 * `disabled` stands after the spread field so that it has the last word. For a choice, empty text
 * is turned into `null`, which `Select` takes as nothing chosen, so the placeholder appears.
 */
function Factor({ definition, field, disabled }: FactorProps) {
  const { label, kind, options = [] } = definition;
  if (kind === 'number') return <NumberField aria-label={label} size="xs" {...field} disabled={disabled} />;
  return (
    <Select
      aria-label={label}
      placeholder="Not recorded"
      size="xs"
      data={kind === 'boolean' ? YES_NO : [...options]}
      {...field}
      value={asText(field.value) || null}
      clearable
      disabled={disabled}
    />
  );
}
