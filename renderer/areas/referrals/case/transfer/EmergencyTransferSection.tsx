/*
 * Shows how an emergency patient is transferred, and opens one of three forms in place of the
 * summary: the journey's details, the bed, or the arrival. The section loads the transfer, asks
 * `transferRights` which steps this facility may take and remembers the open form. A form that has
 * saved closes, reloads the transfer and tells the parent. Because two facilities write to the
 * same record, the details form first settles clashes with the server's current version and sends
 * only the difference.
 */
import { Button, Select, Stack, Textarea } from '@mantine/core';
import { useState } from 'react';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { WardGenderNote } from '#areas/inpatient/shared/WardGenderNote';
import type { Patient } from '#areas/patients/services/patient';
import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { BedPicker } from '#ui/clinical/BedPicker';
import { bedOptionOf } from '#ui/clinical/bedChoice';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { FactList } from '#ui/page/FactList';
import type { Referral, ReferralTransfer } from '../../services/referral';
import { receivingFacilityOf, referralsService } from '../../services/referralsService';
import { referredPatientOf } from '../../services/referredPatient';
import { useRefreshed } from '../../shared/useRefreshed';
import { ARRIVAL_CONDITIONS } from '../../vocabulary';
import { CaseSection } from '../CaseSection';
import { FormFoot } from '../FormFoot';
import { TransferLogisticsFields } from './TransferLogisticsFields';
import {
  buildTransferPayload,
  changedFields,
  firstTime,
  formatEtaRelative,
  isEmergency,
  isoOf,
  TRANSFER_PARTS,
  type TransferForm,
  transferRights,
  transferSummaryRows,
  transferToForm,
  validateTransfer,
} from './transferRules';

interface EmergencyTransferSectionProps {
  referral: Referral;
  refreshKey?: unknown;
  onChanged: () => void;
}

/**
 * One form at most is open; undefined stands for the summary.
 */
type OpenForm = 'details' | 'bed' | 'arrival';

/** How an emergency patient comes: the sender tells the way, the receiver holds a bed and notes the arrival. */
export function EmergencyTransferSection({ referral, refreshKey, onChanged }: EmergencyTransferSectionProps) {
  const id = idOf(referral);
  const now = useMinute();
  const [open, setOpen] = useState<OpenForm>();
  const transfer = useLoaded({
    choice: [id],
    // Null says that no transfer has been recorded, which the forms accept as a blank start;
    // undefined is left to mean that no answer has come.
    load: async signal => (await referralsService.getTransfer(id, signal)) ?? null,
  });
  useRefreshed(transfer, refreshKey);
  // `transferRights` compares `referredToFacility` with the current facility, so the receiver
  // worked out by `receivingFacilityOf` is put in that place first.
  const rights = transferRights(
    { ...referral, referredToFacility: receivingFacilityOf(referral) },
    getFacilityId(),
  );
  const letGo = useAction(() => referralsService.releaseTransferBed(id), {
    reload: transfer,
    done: 'The bed is free for others',
    failed: 'Could not save.',
    onDone: onChanged,
  });
  // A referral that is not an emergency still gets the section once a transfer exists for it;
  // until the answer comes it shows nothing. The hooks above must run before this return.
  if (!isEmergency(referral) && !transfer.data) return null;

  const { etaAt, arrivedAt } = transfer.data ?? {};
  // False after the arrival and empty when there is no readable ETA; either way the tag is left
  // out. The tag's colour depends on the wording: "45 min late" ends in "late" and turns critical,
  // while "in 2 h 5 min" and "due now" stay informational.
  const eta = !arrivedAt && formatEtaRelative(etaAt, now);
  const close = () => setOpen(undefined);
  // The form closes without waiting for the reload, so the summary may show the earlier values for
  // a moment.
  const saved = () => {
    close();
    void transfer.reload();
    onChanged();
  };
  return (
    <CaseSection
      title="Emergency transfer"
      sub={eta && <Tag color={eta.endsWith('late') ? 'critical' : 'info'}>ETA {eta}</Tag>}
    >
      <Loaded from={transfer} failed="The transfer could not be loaded. Nothing can be changed until it is.">
        {known => {
          // `known` is what the form starts from. The details and arrival forms copy it on
          // mounting, so a reload while they are open does not replace what is being typed.
          const shared = { id, transfer: known, onClose: close, onSaved: saved };
          if (open === 'details') return <DetailsForm {...shared} />;
          if (open === 'bed') return <BedForm {...shared} patient={referredPatientOf(referral)} />;
          // The referral's own arrival time is passed as a fallback for a transfer that has none
          // yet.
          if (open === 'arrival') return <ArrivalForm {...shared} arrivedAt={referral.arrivedAt} />;
          const rows = known ? transferSummaryRows(known) : [];
          // The order here is the order of the buttons, and a step that is not offered leaves no
          // button at all. The labels change once the transfer, the bed or the condition is known.
          const steps: [form: OpenForm, label: string, isOffered: boolean][] = [
            ['details', known ? 'Update transfer' : 'Add transfer details', rights.mayDescribe],
            ['bed', known?.reservedBedId ? 'Change bed' : 'Hold a bed', rights.mayHoldBed],
            [
              'arrival',
              known?.conditionOnArrival ? 'Update arrival' : 'Record arrival condition',
              rights.mayRecordArrival,
            ],
          ];
          return (
            <>
              {rows.length > 0 ? (
                <FactList facts={rows} />
              ) : (
                <p className="rf-hint">
                  {rights.sends
                    ? 'Record the call-ahead, what was done before transfer and how the patient travels.'
                    : 'The referring facility has not added transfer details yet.'}
                </p>
              )}
              {known?.conditionOnArrival === 'died' && (
                <p className="rf-note" data-kind="warn" role="status">
                  Died on the way. Record the death under Deceased Management.
                </p>
              )}
              <div className="rf-tools">
                {steps.map(
                  ([form, label, isOffered]) =>
                    isOffered && (
                      <Button key={form} size="xs" variant="default" onClick={() => setOpen(form)}>
                        {label}
                      </Button>
                    ),
                )}
                {rights.mayHoldBed && known?.reservedBedId && (
                  <Button size="xs" variant="subtle" loading={letGo.busy} onClick={() => letGo.run()}>
                    Let the bed go
                  </Button>
                )}
              </div>
              <ActionError of={letGo} mt="sm" mb={0} />
            </>
          );
        }}
      </Loaded>
    </CaseSection>
  );
}

interface FormProps {
  id: string;
  /**
   * Null as long as nothing has been recorded for the referral.
   */
  transfer: ReferralTransfer | null;
  onClose: () => void;
  onSaved: () => void;
}

/**
 * Gives the three forms the same failure text. It reloads nothing itself; that is left to the
 * section's `onSaved`.
 */
function useSaving<Args extends readonly unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  done: string,
  onDone: () => void,
) {
  return useAction(act, { done, failed: 'Could not save.', onDone });
}

function DetailsForm({ id, transfer, onClose, onSaved }: FormProps) {
  // Fixed at mounting because it serves twice: as the mark for unsaved changes and as the common
  // base when a colleague's changes are compared.
  const [first] = useState(() => transferToForm(transfer));
  const [form, setForm] = useState(first);
  // Compared by identity: the first edit replaces the object, and typing the old text back still
  // counts as unsaved.
  const guard = useUnsaved(form !== first);
  const save = useSaving(
    async () => {
      const problem = validateTransfer(form);
      // Throwing here ends the save before the server is read or written.
      if (problem) throw new Error(problem);
      // With `clear` an emptied field appears in the body as null. Without it the name would be
      // missing, and `changedFields`, which walks the later body, would not notice the erasure.
      const bodyOf = (each: TransferForm) => buildTransferPayload(each, { clear: true });
      // Where a colleague has changed the same, one of the two holds.
      const { chosen, before } = await settleMeanwhile(first, form, {
        read: async () => transferToForm(await referralsService.getTransfer(id)),
        parts: TRANSFER_PARTS,
        onlyClashes: true,
      });
      // If `before` has a vehicle "A" and the chosen form has it emptied, the body is { vehicle:
      // null }; fields that are equal in both are not sent, so they cannot undo the other
      // facility's work.
      return referralsService.saveTransfer(id, changedFields(bodyOf(before), bodyOf(chosen)));
    },
    'Transfer saved',
    () => {
      // The guard is released before `onSaved` closes the form, so that saved work is not treated
      // as unsaved.
      guard.saved();
      onSaved();
    },
  );
  return (
    <>
      <TransferLogisticsFields form={form} onChange={setForm} disabled={save.busy} />
      <ActionError of={save} mt="md" mb={0} />
      <FormFoot
        submit="Save"
        busy={save.busy}
        onCancel={() => guard.leave(onClose)}
        onSubmit={() => save.run()}
      />
    </>
  );
}

function BedForm({ id, onClose, onSaved, patient }: FormProps & { patient: Patient }) {
  // An empty text means that no bed is chosen, and keeps the submit button disabled.
  const [bedId, setBedId] = useState('');
  const beds = useLoaded({
    // All of them: a server's first page ends somewhere in the middle of the hospital.
    load: signal => bedManagementService.getAvailable({ limit: 1000 }, signal),
  });
  const wards = useLoaded({ load: signal => bedManagementService.getWards({}, signal) });
  // The ward is found through the chosen bed; before a choice, or while the beds are loading, it
  // is undefined and no ward matches.
  const wardId = beds.data?.find(bed => idOf(bed) === bedId)?.wardId;
  const hold = useSaving(() => referralsService.reserveTransferBed(id, bedId), 'Bed held', onSaved);
  // Only a loaded, empty list comes here. While loading, the length is undefined and the picker
  // below is shown instead.
  if (beds.data?.length === 0) {
    return (
      <>
        <p className="rf-hint">No bed is available now.</p>
        <FormFoot submit="Hold this bed" busy={false} disabled onCancel={onClose} onSubmit={onClose} />
      </>
    );
  }
  // The picker tells two cases apart: null when the beds could not be loaded, undefined while they
  // are still on their way. If an error comes while earlier beds are there, those stay on offer.
  return (
    <>
      <Stack gap="sm">
        <BedPicker
          label="Available bed"
          beds={beds.error && !beds.data ? null : beds.data?.map(bed => bedOptionOf({ ...bed }))}
          value={bedId}
          onChange={setBedId}
        />
        <WardGenderNote ward={wards.data?.find(({ id }) => id === wardId)} patient={patient} />
      </Stack>
      <ActionError of={hold} mt="md" mb={0} />
      <FormFoot
        submit="Hold this bed"
        busy={hold.busy}
        disabled={!bedId}
        onCancel={onClose}
        onSubmit={() => hold.run()}
      />
    </>
  );
}

/**
 * Blank text and no choice both become null, so notes holding nothing but spaces equal empty notes
 * and are not sent as a change.
 */
const arrivalOf = (form: { conditionOnArrival: string; arrivalNotes: string }) => ({
  conditionOnArrival: form.conditionOnArrival || null,
  arrivalNotes: form.arrivalNotes.trim() || null,
});

function ArrivalForm({ id, transfer, onClose, onSaved, arrivedAt }: FormProps & { arrivedAt?: string }) {
  // The time starts from the transfer, then the referral, then the present moment, so the field is
  // prefilled even for a patient nobody has recorded yet.
  const [first] = useState(() => ({
    arrivedAt: firstTime(transfer?.arrivedAt, arrivedAt),
    conditionOnArrival: transfer?.conditionOnArrival ?? '',
    arrivalNotes: transfer?.arrivalNotes ?? '',
  }));
  const [form, setForm] = useState(first);
  const guard = useUnsaved(form !== first);
  // The arrival time is sent even if untouched, because the prefilled one may not be on the
  // transfer yet; emptying the field leaves it out of the request. The other two go only when
  // changed: notes going from "" to "stable " send arrivalNotes "stable" beside the time, and no
  // condition.
  const save = useSaving(
    () =>
      referralsService.saveTransfer(id, {
        ...(form.arrivedAt && { arrivedAt: isoOf(form.arrivedAt) }),
        ...changedFields(arrivalOf(first), arrivalOf(form)),
      }),
    'Arrival recorded',
    () => {
      guard.saved();
      onSaved();
    },
  );
  return (
    <div className="rf-fields">
      <div className="rf-pair">
        <DateTimeInput
          label="Arrived at"
          disabled={save.busy}
          value={form.arrivedAt}
          onChange={event => setForm({ ...form, arrivedAt: event.target.value })}
        />
        <Select
          label="Condition on arrival"
          placeholder="—"
          clearable
          disabled={save.busy}
          data={ARRIVAL_CONDITIONS.options}
          value={form.conditionOnArrival || null}
          onChange={value => setForm({ ...form, conditionOnArrival: value ?? '' })}
        />
      </div>
      <Textarea
        label="Notes"
        autosize
        minRows={2}
        maxRows={8}
        disabled={save.busy}
        value={form.arrivalNotes}
        onChange={event => setForm({ ...form, arrivalNotes: event.currentTarget.value })}
      />
      <ActionError of={save} mb={0} />
      <FormFoot
        submit="Save"
        busy={save.busy}
        onCancel={() => guard.leave(onClose)}
        onSubmit={() => save.run()}
      />
    </div>
  );
}
