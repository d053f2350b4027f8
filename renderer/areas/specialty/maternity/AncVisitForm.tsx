import { Alert, Textarea } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { MeasuredBefore } from '#areas/patients/shared/vitals/MeasuredBefore';
import {
  gestationOn,
  isRaisedPressure,
  isSeverePressure,
  typedFetalHeartAlarm,
} from '#core/clinical/pregnancy';
import { formatDay, today } from '#core/kit/dates';
import { GrowthField } from '#ui/clinical/GrowthField';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import type { PregnancyRecord } from './maternityRecords';
import { checkVisit, type VisitForm, visitBody, weeksText } from './maternityRules';

interface AncVisitFormProps {
  departmentId: string;
  enrolmentId: string;
  patientId: string;
  dateOfBirth: string;
  pregnancy: PregnancyRecord;
  onClose: () => void;
  onSaved: () => void;
}

const ADULT = {};

/** The antenatal visit of today, beside the earlier ones. */
export function AncVisitForm(props: AncVisitFormProps) {
  const { departmentId, enrolmentId, patientId, dateOfBirth, pregnancy, onClose, onSaved } = props;
  const draft = useDraft<VisitForm, unknown>({
    first: {
      visitDate: today(),
      notes: '',
      nextVisitDate: '',
      systolic: '',
      diastolic: '',
      weightKg: '',
      fhr: '',
    },
    check: form => checkVisit(form, pregnancy.estimatedDeliveryDate),
    save: form =>
      departmentWorkspaceService.recordAncVisit(departmentId, enrolmentId, pregnancy._id, visitBody(form)),
    // The visit itself appears in the table.
    done: false,
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { values } = draft;
  const gestation = gestationOn(pregnancy.estimatedDeliveryDate, values.visitDate);
  const weighed = pregnancy.ancVisits.findLast(({ weightKg }) => weightKg !== undefined);
  const last = weighed && { value: weighed.weightKg!, at: weighed.visitDate };
  const isRaised = isRaisedPressure(values.systolic || undefined, values.diastolic || undefined);
  const heart = typedFetalHeartAlarm(values.fhr === '' ? undefined : values.fhr);
  // The one that is due is this visit.
  const next = (pregnancy.nextContact?.date ?? '') > values.visitDate ? pregnancy.nextContact?.date : '';
  return (
    <PageCard title="Record ANC visit" tools={gestation && <small>{weeksText(gestation)}</small>}>
      <InlineForm draft={draft} submit="Save visit" onClose={onClose}>
        <div className="pg-form">
          <div data-wide>
            <MeasuredBefore patientId={patientId} owner={{ dateOfBirth, pregnancy }} />
          </div>
          <DateInput label="Visit date" {...draft.field('visitDate')} />
          <fieldset>
            <legend>BP (mmHg)</legend>
            <NumberField aria-label="Systolic" min={40} max={300} decimals={0} {...draft.field('systolic')} />
            /
            <NumberField
              aria-label="Diastolic"
              min={20}
              max={200}
              decimals={0}
              {...draft.field('diastolic')}
            />
          </fieldset>
          <GrowthField
            what="weight"
            person={ADULT}
            last={last}
            label="Weight (kg)"
            min={25}
            max={300}
            decimals={1}
            {...draft.field('weightKg')}
          />
          <NumberField label="Fetal heart (bpm)" min={30} max={300} decimals={0} {...draft.field('fhr')} />
          {isSeverePressure(values.systolic || undefined, values.diastolic || undefined) && (
            <Alert color="red" variant="filled" role="alert" icon={<IconAlertTriangle size={18} />}>
              Severe: treat now, and don’t send her home.
            </Alert>
          )}
          {isRaised && (
            <Alert color="red" role="alert" icon={<IconAlertTriangle size={18} />}>
              BP 140/90 or above: check for pre-eclampsia (urine protein, symptoms) and consider referral.
            </Alert>
          )}
          {heart && (
            <Alert color="red" role="alert" icon={<IconAlertTriangle size={18} />}>
              {heart.advice}
            </Alert>
          )}
          <Textarea
            wrapperProps={{ 'data-wide': true }}
            aria-label="Notes"
            placeholder="Notes (complaints, findings, tests)"
            rows={2}
            {...draft.field('notes')}
          />
          <DateInput label="Next visit" max="" {...draft.field('nextVisitDate')} />
          <small>Blank = WHO schedule{next && ` (${formatDay(next)})`}</small>
        </div>
      </InlineForm>
    </PageCard>
  );
}
