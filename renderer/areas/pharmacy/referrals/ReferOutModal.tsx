/*
 * Lets the user choose a prescription, a reason and a receiving pharmacy, and sends the referral.
 * The prescription comes from the caller or from a search among the pending ones; its medicines
 * then decide which pharmacies are looked up and what is said of their stock. The draft holds the
 * form, checks it and saves it through `submitReferOut`. A prescription can have several lines and
 * sending can fail between them, so the dialog keeps track of what has gone for as long as it is
 * open.
 */
import { Checkbox, Loader, Radio, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useRef, useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { IdentityLine } from '#ui/people/IdentityLine';
import { countText } from '../services/countedUnits';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { outstandingOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { findPending } from './findPending';
import { findPharmacies, type OfferedPharmacy } from './findPharmacies';
import { PICKUP_PREFERENCE_OPTIONS, REFER_OUT_REASONS, REFERRAL_URGENCY_OPTIONS } from './referralWords';
import { submitReferOut } from './submitReferOut';
import './referrals.css';

/**
 * Urgency and pickup start with a valid choice and their selects can't be cleared, which is why
 * `check` doesn't ask for them.
 */
const FIRST = {
  orderId: '',
  reason: '',
  description: '',
  pharmacyId: '',
  urgency: 'routine',
  pickupPreference: 'patient_collect',
  note: '',
  shareClinicalNotes: false,
  patientNotified: false,
};
type Form = typeof FIRST;

/**
 * A condition that doesn't hold spreads nothing, so an empty object means that the form can be
 * sent. A description is asked for only with the reason "other", and blanks alone don't count as
 * one. The patient has to be told whichever pharmacy is chosen, also one in the same network.
 */
const check = (form: Form): Problems<Form> => ({
  ...(!form.orderId && { orderId: 'Choose a prescription' }),
  ...(!form.reason && { reason: 'Say why' }),
  ...(form.reason === 'other' && !form.description.trim() && { description: 'Describe the reason' }),
  ...(!form.pharmacyId && { pharmacyId: 'Choose a pharmacy' }),
  ...(!form.patientNotified && { patientNotified: 'Tell the patient first' }),
});

const STOCK: Readonly<Record<string, readonly [word: string, color: string, hint: string]>> = {
  stocked: ['STOCKED', 'good', 'This pharmacy holds stock of this medication'],
  out_of_stock: ['OUT OF STOCK', 'critical', 'This pharmacy has a stock record for it but none on hand'],
  unconfirmed: ['UNCONFIRMED', 'neutral', 'No stock record found — availability not confirmed either way'],
};

function PharmacyChoice({ pharmacy }: { pharmacy: OfferedPharmacy }) {
  const { name, place, phone, stockStatus, quantityOnHand, sameNetwork } = pharmacy;
  // A status without an entry gives no word, and the choice is then drawn without a stock tag.
  const [word, color, hint] = STOCK[stockStatus] ?? [];
  const facts = [
    place,
    phone,
    stockStatus === 'stocked' &&
      quantityOnHand !== undefined &&
      `${quantityOnHand.toLocaleString('en')} on hand`,
    sameNetwork ? 'in your network' : 'outside hospital network',
  ];
  return (
    <>
      <b>{name}</b>{' '}
      {word && (
        <Tag color={color} title={hint}>
          {word}
        </Tag>
      )}{' '}
      <Tag>{sameNetwork ? 'SAME NETWORK' : 'EXTERNAL'}</Tag>
      <small>{facts.filter(Boolean).join(' · ')}</small>
    </>
  );
}

/** All of it is sent on, and any of its medicines may have been searched for. */
const nameOf = ({ lines, medications, patient, rxId }: PharmacyPrescriptionRow) =>
  `${lines.map(({ name }) => name).join(', ') || medications} — ${patient} (${rxId})`;

function Summary({ row }: { row: PharmacyPrescriptionRow }) {
  return (
    <div className="ref-order">
      {row.lines.map(line => {
        // Undefined means that the outstanding amount isn't known and only the name is drawn; an
        // amount of 0 is still shown.
        const left = outstandingOf(line);
        return (
          <b key={line.orderId || line.name}>
            {line.name}
            {left !== undefined && ` · ${countText(left, line.unit)}`}
          </b>
        );
      })}
      <span>
        <b>{row.patient}</b> · <IdentityLine of={row.person} />
      </span>
      <span>{[row.rxId, `prescribed by ${row.doctor}`, formatDateTime(row.createdAtRaw)].join(' · ')}</span>
    </div>
  );
}

interface ReferOutModalProps {
  /** The prescription that it is about; without one the dialog offers those that wait for review. */
  order?: PharmacyPrescriptionRow;
  reload?: readonly { reload: () => Promise<void> }[];
  onSent?: () => void;
  onClose: () => void;
}

/** Hands a prescription that can't be filled here to another pharmacy. */
export function ReferOutModal({ order, reload, onSent, onClose }: ReferOutModalProps) {
  const [search, setSearch] = useState('');
  // The pharmacies are looked up by this text, 300 ms after the last key, while the field itself
  // shows `search` at once.
  const [typed] = useDebouncedValue(search, 300);
  // Ids of the order lines that have gone already. It outlives a failed save, so the next attempt
  // hands the same set to `submitReferOut`; a set made within `save` would forget them.
  const sent = useRef(new Set<string>());
  const [picked, setPicked] = useState<PharmacyPrescriptionRow | null>(null);
  // The last text searched for. Only an empty search that finds nothing proves that no
  // prescription is pending, so the message that says so is held back once something was typed.
  const [looksFor, setLooksFor] = useState('');
  const row = order ?? picked;
  const draft = useDraft({
    first: { ...FIRST, orderId: order?.id ?? '' },
    check,
    save: async form => {
      // Looks the pharmacy up in the list as it stands now, since its name is sent along with its
      // id. If another search has dropped the chosen one from the list, nothing is sent and the
      // user is asked to choose again. `pharmacies` is declared further down, which works because
      // `save` runs only after the render.
      const target = pharmacies.data?.find(each => each.id === form.pharmacyId);
      if (!row || !target) throw new Error('Choose the pharmacy again: the list has changed.');
      // Both ids are taken out of the details: the row stands for the order, and the pharmacy goes
      // under its target names.
      const { orderId, pharmacyId, ...details } = form;
      try {
        const { waits } = await submitReferOut(
          row,
          { ...details, targetPharmacyId: target.id, targetPharmacyName: target.name },
          sent.current,
        );
        if (waits)
          Toast.info(
            'No connection — the referral was queued locally and will send when you are back online.',
            6000,
          );
        else Toast.success(`Referral sent to ${target.name}`);
      } catch (error) {
        const reason = pharmacyErrorMessage(error, 'Failed to send referral.');
        // Names the lines that went before the failure. If two of three were sent, the message
        // lists those two, says that the rest was not sent and ends with the reason, so nobody
        // takes the whole referral for lost.
        const gone = row.lines.filter(line => sent.current.has(line.orderId)).map(line => line.name);
        throw inOtherWords(
          error,
          gone.length > 0 ? `Sent already: ${gone.join(', ')}. The rest was not sent. ${reason}` : reason,
        );
      }
    },
    done: false,
    reload,
    onDone: () => {
      onSent?.();
      onClose();
    },
  });
  const { values, field, tick } = draft;
  // Lines without a usable name are left out, as no pharmacy's stock could be looked up by them.
  // Before a prescription is chosen the list is empty.
  const medicines = (row?.lines ?? []).map(line => line.name.trim()).filter(name => name && name !== 'N/A');
  const pharmacies = useLoaded({
    choice: medicines,
    view: [typed],
    load: signal => findPharmacies(medicines, typed, signal),
  });
  const isMissing = Boolean(field('pharmacyId').error);
  // The first two boxes of what is shared are fixed and belong to no field of the form; only the
  // clinical notes are a choice that is sent. The list of pharmacies stays on screen when a later
  // read fails, as the error replaces it only while there is no data.
  return (
    <FormDialog
      title="Refer to another pharmacy"
      sub="This order stays open here until the receiving pharmacy confirms."
      size={720}
      draft={draft}
      submit="Send referral"
      onClose={onClose}
    >
      {!order && (
        <RecordSearch
          label="Prescription to refer"
          required
          mb="sm"
          placeholder="Select a prescription…"
          what="pending prescriptions"
          none={looksFor ? undefined : 'No pending prescriptions available to refer out.'}
          atOnce
          value={picked}
          onChange={next => {
            // The picked row and the draft's `orderId` have to change together: `check` looks at
            // the id, while `save` and the summary use the row. Clearing the field empties both.
            setPicked(next);
            draft.change({ orderId: next?.id ?? '' });
          }}
          search={(text, signal) => {
            setLooksFor(text);
            return findPending(text, signal);
          }}
          itemKey={each => each.id}
          itemName={nameOf}
          drawItem={each => (
            <>
              {nameOf(each)}
              <Text size="xs" c="dimmed">
                <IdentityLine of={each.person} />
              </Text>
            </>
          )}
          error={field('orderId').error}
        />
      )}
      {row && <Summary row={row} />}
      <Select
        label="Why can't this pharmacy fulfil it?"
        withAsterisk
        mb="sm"
        data={REFER_OUT_REASONS}
        {...field('reason')}
      />
      {values.reason === 'other' && (
        <TextInput label="Describe the reason" withAsterisk mb="sm" {...field('description')} />
      )}
      <Radio.Group label="Send to" withAsterisk {...field('pharmacyId')}>
        <TextInput
          type="search"
          aria-label="Search pharmacy or facility"
          placeholder="Search pharmacy or facility"
          my={4}
          value={search}
          onChange={event => setSearch(event.currentTarget.value)}
          rightSection={pharmacies.loading || pharmacies.former ? <Loader size={14} /> : undefined}
        />
        <div className="ref-pharmacies" data-wrong={isMissing || undefined}>
          {pharmacies.loading && <Text size="sm">Loading pharmacies…</Text>}
          {pharmacies.error && !pharmacies.data ? (
            <LoadFailed
              error={pharmacies.error}
              what="The pharmacies could not be loaded."
              onRetry={pharmacies.reload}
            />
          ) : null}
          {pharmacies.data?.length === 0 && (
            <Text size="sm">
              {typed ? 'No pharmacies match that search.' : 'No external pharmacies available.'}
            </Text>
          )}
          {pharmacies.data?.map(pharmacy => (
            <Radio key={pharmacy.id} value={pharmacy.id} label={<PharmacyChoice pharmacy={pharmacy} />} />
          ))}
        </div>
      </Radio.Group>
      <SimpleGrid cols={{ base: 1, xs: 2 }} my="sm">
        <Select label="Urgency" allowDeselect={false} data={REFERRAL_URGENCY_OPTIONS} {...field('urgency')} />
        <Select
          label="Patient pickup preference"
          allowDeselect={false}
          data={PICKUP_PREFERENCE_OPTIONS}
          {...field('pickupPreference')}
        />
      </SimpleGrid>
      <Textarea
        label="Note to receiving pharmacist (optional)"
        placeholder="Anything the receiving pharmacist needs to know before dispensing."
        rows={3}
        mb="sm"
        {...field('note')}
      />
      <fieldset className="ref-shared">
        <legend>What the receiving pharmacy will see</legend>
        <Checkbox
          checked
          disabled
          readOnly
          label="Prescription details — drug, dose, quantity, and prescriber (required to dispense)"
        />
        <Checkbox checked disabled readOnly label="Relevant allergies and current medications" />
        <Checkbox
          label="Full clinical note history"
          description="Only include if the receiving pharmacist needs more than the medication context above"
          {...tick('shareClinicalNotes')}
        />
      </fieldset>
      <Checkbox
        label="Patient has been told this referral is being sent externally"
        description="Required before sending to a pharmacy outside the hospital network. An external pharmacy may not have access to the patient's full medical record — sharing clinical details requires the patient's awareness and consent under data-protection obligations."
        {...tick('patientNotified')}
      />
      <Text size="xs" c="dimmed" mt="sm">
        This referral, and everything shared, is recorded in the audit log.
      </Text>
    </FormDialog>
  );
}
