/*
 * Takes a baby out of the newborn unit: it collects where the baby goes, the ward and perhaps a
 * bed, and a summary, then sends the discharge. Checking and saving run through the shared draft,
 * but the dialog's own `submit` comes before it and waits for a confirmation when the baby goes
 * anywhere but to a ward. Wards are loaded only for the ward outcome, and beds only once a ward is
 * chosen. A discharge that is saved, queued or found to be done already ends the same way, by
 * telling the caller and closing.
 */
import { Radio, Select, SimpleGrid, Stack, Text, Textarea } from '@mantine/core';
import type { FormEvent } from 'react';
import { registryService } from '#areas/registries/services/registryService';
import { statusOf } from '#core/http/ApiError';
import { isUuid } from '#core/http/readPaths';
import type { Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { bedManagementService } from '../services/bedManagementService';
import type { NicuAdmission } from '../services/nicuAdmission';
import { NICU_DISCHARGE_OUTCOMES, nicuDischargeSummary } from '../services/nicuRules';
import { AboutPatient } from '../shared/AboutPatient';
import { useLeavingHospital } from '../shared/leavingHospital';
import { isNicuLike, isWardInUse } from './nicuPlaces';

interface NicuDischargeDialogProps {
  admission: NicuAdmission;
  clinicianId?: string;
  onClose: () => void;
  /** `queued`: it waits on this device, and nobody else knows of it yet. */
  onDischarged?: (admissionId: string, outcome: { queued: boolean }) => void;
}

const EMPTY = { outcome: '', wardId: '', bedId: '', summary: '' };
type Form = typeof EMPTY;

/**
 * Only fields with a problem get a key, so an empty object means complete; `submit` below counts
 * on that. The bed is not checked because it may be assigned later. A summary of spaces counts as
 * missing.
 */
const check = ({ outcome, wardId, summary }: Form): Problems<Form> => ({
  ...(!outcome && { outcome: 'Choose where the baby is going' }),
  ...(outcome === 'ward' && !wardId && { wardId: 'Choose the ward' }),
  ...(!summary.trim() && { summary: 'Write a discharge summary' }),
});

/**
 * Status 400 alone could be any refused input, so the message has to fit as well. This leans on
 * the server's wording: if that changes, a repeated discharge is reported as a failure.
 */
const isDoneAlready = (error: unknown) =>
  statusOf(error) === 400 && /already discharged/i.test(apiErrorMessage(error, ''));

/** Where a baby goes from the newborn unit. The cot is free in any case. */
export function NicuDischargeDialog(props: NicuDischargeDialogProps) {
  const { admission, clinicianId = '', onClose, onDischarged } = props;
  const name = admission.patient.name || 'Baby';
  const finish = (queued: boolean) => {
    onDischarged?.(admission._id, { queued });
    onClose();
  };
  // `wards` is declared further down, which works because this runs only on saving, after the
  // render has set it. Ward and bed are sent for the ward outcome alone: if ward "w1" was picked
  // and the outcome then changed, "w1" stays in the form but not in the body. An empty bed is left
  // out, and so is a clinician's id that is no UUID.
  const bodyOf = ({ outcome, wardId, bedId, summary }: Form): Fields => ({
    dischargeSummary: nicuDischargeSummary(
      outcome,
      outcome === 'ward' ? wards.data?.find(ward => ward.id === wardId)?.name : '',
      summary,
    ),
    ...(outcome === 'ward' && { wardId, ...(bedId && { bedId }) }),
    ...(isUuid(clinicianId) && { dischargingClinicianId: clinicianId }),
  });
  const draft = useDraft({
    first: EMPTY,
    check,
    // True means discharged by this call, false that it had been done before; `onDone` receives
    // this as `isNews`.
    save: async form => {
      try {
        await registryService.dischargeNicuAdmission(admission, bodyOf(form));
        return true;
      } catch (error) {
        // An earlier try has reached the server though its answer was lost.
        if (isDoneAlready(error)) return false;
        // Any other error has to go on to the draft, or a failed discharge would end as a finished
        // one.
        throw error;
      }
    },
    failed: 'Could not discharge from NICU. Please try again.',
    done: false,
    // A queued discharge warns, as the cot still counts as taken elsewhere. A fresh one is
    // confirmed, and one done before closes without a message.
    onDone: (isNews, waits) => {
      if (waits)
        Toast.warning(
          `${name} discharge saved offline. It will sync when you are back online. Until then the cot counts as taken: tell the ward.`,
          10_000,
        );
      else if (isNews) Toast.success(`${name} discharged from NICU.`);
      finish(waits);
    },
  });
  // The admission's id in the key keeps one baby's typed summary apart from another's.
  useKeptDraft(`nicu discharge ${admission._id}`, draft, ['summary']);
  const { field, values, change } = draft;
  const isWard = values.outcome === 'ward';
  const leaving = useLeavingHospital(admission.patientId, name);
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    // An incomplete form goes straight to the draft and its check, so nobody is asked to confirm a
    // discharge that can't be sent yet. A move to a ward skips the question too, since the baby
    // stays in the hospital.
    const isIncomplete = Object.keys(check(values)).length > 0;
    if (isIncomplete || isWard || (await leaving.isMeant(false))) draft.submit();
  };
  const wards = useLoaded({
    when: isWard,
    // Newborn wards are left out because the baby is leaving the unit, and wards not in use can't
    // take anyone.
    load: async signal =>
      (await bedManagementService.getWards(undefined, signal)).filter(
        ward => isWardInUse(ward) && !isNicuLike(ward),
      ),
  });
  const beds = useLoaded({
    choice: [values.wardId],
    when: isWard && values.wardId !== '',
    // A bed that names another ward is dropped, while one that names no ward is kept, as the
    // request already asked for this ward. For "w1", beds of "w1" and beds without a ward remain,
    // and one of "w2" goes.
    load: async signal =>
      (await bedManagementService.getAvailable({ wardId: values.wardId }, signal)).filter(
        bed => !bed.wardId || bed.wardId === values.wardId,
      ),
  });
  // "No free bed" needs a list that has arrived empty; while it loads or after it failed, the text
  // is "Assign later". Both stand for the empty value, to which the bed returns when another ward
  // is picked.
  const noBed = values.wardId && beds.data?.length === 0 ? 'No free bed' : 'Assign later';
  return (
    <FormDialog
      title={<AboutPatient title="Discharge from NICU" patient={{ ...admission.patient, name }} />}
      draft={{ ...draft, submit }}
      submit="Discharge"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        <b>{name}</b>
        {admission.bedLabel ? ` · ${admission.bedLabel}` : ''} leaves the NICU and the cot is freed.
      </Text>
      <Radio.Group label="Where is the baby going?" withAsterisk mb="md" {...field('outcome')}>
        <Stack gap={8} mt={6}>
          {NICU_DISCHARGE_OUTCOMES.map(({ value, label }) => (
            <Radio key={value} value={value} label={label} />
          ))}
        </Stack>
      </Radio.Group>
      {isWard && (
        <SimpleGrid cols={2} mb="md">
          <Select
            label="Ward"
            withAsterisk
            placeholder="Select ward…"
            data={(wards.data ?? []).map(ward => ({ value: ward.id, label: ward.name }))}
            searchable
            {...field('wardId')}
            description={wards.error && !wards.data ? 'The wards could not be loaded' : undefined}
            value={values.wardId || null}
            onChange={wardId => change({ wardId: wardId ?? '', bedId: '' })}
          />
          <Select
            label="Bed"
            disabled={!values.wardId}
            data={[
              { value: '', label: noBed },
              ...(beds.data ?? []).map(bed => ({ value: bed.id, label: bed.bedNumber })),
            ]}
            allowDeselect={false}
            {...field('bedId')}
          />
        </SimpleGrid>
      )}
      {values.outcome !== '' && !isWard && leaving.notes}
      <Textarea
        label="Discharge summary"
        withAsterisk
        autosize
        minRows={4}
        placeholder="Condition at discharge, feeding, follow-up…"
        {...field('summary')}
      />
    </FormDialog>
  );
}
