/*
 * Shows one death on a page of its own and starts what can still be done with it: certificate,
 * autopsy, release, bay, completion and taking the record back. The outer component loads the
 * record and decides whether there is a death to show; the inner one draws it and works out from
 * the record and the user's rights which buttons appear and which are disabled. A single state
 * value says which dialog is open. The dialogs get the same death as the page, and the load
 * listens for changes to deaths, autopsies and bays, so the page follows what they save.
 */
import { Alert, Button } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import type { AllergyState } from '#core/clinical/allergyState';
import { statusOf } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar } from '#ui/people/PatientBar';
import { AutopsyOrderDialog } from '../../postmortem/cases/AutopsyOrderDialog';
import type { DeceasedListRow } from '../../services/death';
import {
  AUTOPSY_HOLDS_BODY,
  autopsyHoldsBody,
  certificateStateOf,
  diedText,
  formatCertifierName,
  getBodyCustodyState,
  isUnregistered,
} from '../../services/deathRules';
import { registryService } from '../../services/registryService';
import { KIN_RELATIONS, POSTMORTEM_STATUSES } from '../../vocabulary';
import { type DeathRights, MAY_NOT_ISSUE } from '../deathRights';
import { autopsyWish } from '../registration/registerDeath';
import { AfterRegistration } from './AfterRegistration';
import { BayDialog } from './BayDialog';
import { CompleteDialog } from './CompleteDialog';
import { MedicationHistory } from './MedicationHistory';
import { ReleaseBodyDialog } from './ReleaseBodyDialog';
import type { CertificateAction } from './useCertificate';
import { useMistakenDeath } from './useMistakenDeath';

interface DeceasedRecordProps {
  id: string;
  /** As the register has it, until the record itself has come. */
  known?: DeceasedListRow;
  /**
   * isAdmin brings the buttons for autopsy, release and a mistaken record, mayIssue allows a first
   * certificate, and mayChange opens the steps after the registration.
   */
  rights: DeathRights;
  /**
   * Handed on to the rules for the certificate and the certifier's name.
   */
  staff: readonly object[];
  /**
   * Owned by the caller; this page runs it with its death and shows its progress and its error.
   */
  certificate: CertificateAction;
  /** Opens the autopsy's own page. */
  onAutopsy?: (postmortemId: string) => void;
  /**
   * Leaves the page; it is also handed to the taking back of a mistaken record.
   */
  onBack: () => void;
}

/** One death: where the body is, what the certificate waits for, and what is still open in the hospital. */
export function DeceasedRecord({ id, known, ...props }: DeceasedRecordProps) {
  // Loads again when a body, an autopsy or a bay changes, since each of these alters what the page
  // allows.
  const record = useLoaded({
    choice: [id],
    load: signal => registryService.getDeath(id, signal),
    changes: ['deaths', 'deceased', 'postmortems', 'morgue-bays'],
  });
  // The row from the register fills the page at once and stays if the load fails for a reason
  // other than 404; the note on oldness then stands above it.
  const death = record.data ?? known;
  // Nobody gives a body away, or a certificate, of somebody who lives.
  const isGone = statusOf(record.error) === 404;
  // A 404 outweighs both a record loaded earlier and the known row, so no button that acts on the
  // death stays on screen. With neither record nor row, the card below shows the loading or the
  // failure.
  if (death && !isGone)
    return (
      <Death
        {...props}
        death={death}
        oldness={<Oldness from={record} failed="The record could not be loaded." />}
      />
    );
  return (
    <>
      <Button variant="default" mb="md" onClick={props.onBack}>
        Back to the register
      </Button>
      <PageCard>
        {isGone ? (
          `${death?.name || 'This death'} is not in the register any more: the record was taken back.`
        ) : (
          <Loaded from={record} failed="The record could not be loaded.">
            {() => null}
          </Loaded>
        )}
      </PageCard>
    </>
  );
}

/** Of whom no patient record is left, nobody can say more. */
const NOT_KNOWN: AllergyState = { kind: 'notAsked' };

interface StateProps {
  name: string;
  state: string;
  detail: string;
}

/**
 * The section is labelled with the same name as its heading, which lets assistive technology list
 * the states as separate regions.
 */
const State = ({ name, state, detail }: StateProps) => (
  <section aria-label={name}>
    <h2>{name}</h2>
    <b>{state}</b>
    <small>{detail}</small>
  </section>
);

/**
 * With an autopsy in one of these statuses, the button for a mistaken record is no longer offered.
 */
const EXAMINED = ['completed', 'reviewed', 'finalized'];

/**
 * The id and the optional row give way to one death that is surely there, so the inner component
 * needs no case for a missing one.
 */
type DeathProps = Omit<DeceasedRecordProps, 'id' | 'known'> & { death: DeceasedListRow; oldness: ReactNode };
/**
 * One value for all four dialogs, so two of them can never be open together.
 */
type Open = 'release' | 'autopsy' | 'bay' | 'complete';

/**
 * Draws the death that the outer component settled on. What the buttons and state boxes say is
 * derived anew on each render, so a reloaded record changes them without further steps; only the
 * open dialog is kept as state here.
 */
function Death({ death, oldness, rights, staff, certificate, onAutopsy, onBack }: DeathProps) {
  const [open, setOpen] = useState<Open>();
  const close = () => setOpen(undefined);
  const { isNurse, isAdmin } = rights;
  // Starts from the patient fields that came with the death. The id is written last, so
  // death.patientId wins over an _id within those fields.
  const patient = useWholePatient<Fields>({ ...death.patient, _id: death.patientId });
  // Without a patient id there is nobody to ask about, so null goes in and the bar shows NOT_KNOWN
  // in place of the result.
  const { allergies } = usePatientAllergies(death.patientId ? patient : null);
  // Tells what is still to do with the next of kin.
  const record = usePatientRecord(death.patientId);
  // Supplies the label of the certificate, whether it can be generated or an autopsy ordered, and
  // the reasons shown as button titles when it cannot.
  const state = certificateStateOf(death, { isNurse, staff });
  const custody = getBodyCustodyState(death, { isNurse });
  // True while the registration has not been sent. It blocks certificate, autopsy and release
  // alike and hides the button for a mistaken record.
  const waits = isUnregistered(death);
  // Opening a certificate that is already issued needs no right of its own; issuing the first one
  // needs mayIssue. Other blocks, such as an unsent registration, still apply to both.
  const mayOpen = death.isIssued || rights.mayIssue;
  // Disables the release here; the release dialog asks the server again, because this value is
  // only as fresh as the record on the page.
  const isHeld = autopsyHoldsBody(death.autopsy);
  // Becomes false, which React draws as nothing, once the body is released or while the
  // registration waits. A hold is tested first and is therefore named in these cases too.
  const holding = isHeld
    ? 'The body stays until the findings are reviewed'
    : !death.isReleased && !waits && 'No autopsy holds the body';
  // Nobody who was examined to the end is alive.
  const wasExamined = EXAMINED.includes(death.autopsy?.status ?? '');
  // Release is tested before the bay: a released body reads 'Released' even if the record still
  // names a bay.
  const place = death.isReleased
    ? 'Released'
    : death.morgueBay
      ? `In the morgue, ${death.morgueBay}`
      : 'In the morgue, without a bay';
  // Parts may be empty and are filtered out before they are joined. A release without a recorded
  // time thus shows the custody detail alone, with no dangling separator.
  const since = death.isReleased
    ? [custody.detail, death.releasedAt && formatDateTime(death.releasedAt, 'short')]
    : [`${custody.detail}, died ${diedText(death.diedAt)}`];
  // A wish for an autopsy kept under the patient's id, or under 'nobody' where the death has none.
  // It fills the order dialog when that opens.
  const wish = autopsyWish(death.patientId || 'nobody');
  const mistake = useMistakenDeath(onBack);
  return (
    <>
      <PatientBar
        patient={patient}
        allergies={death.patientId ? allergies : NOT_KNOWN}
        onBack={onBack}
        backLabel="Back to the register"
        actions={
          <>
            {isAdmin && (
              <Button
                variant="default"
                disabled={!state.canOrderAutopsy || death.isReleased || waits}
                title={death.isReleased ? 'The body has been released' : state.orderBlockedReason}
                onClick={() => setOpen('autopsy')}
              >
                Order autopsy
              </Button>
            )}
            <Button
              variant="default"
              disabled={!state.canGenerate || waits || !mayOpen}
              title={
                waits
                  ? 'The registration has to be sent first'
                  : mayOpen
                    ? state.generateBlockedReason
                    : MAY_NOT_ISSUE
              }
              loading={certificate.busy}
              onClick={() => certificate.run(death)}
            >
              Death certificate
            </Button>
            {isAdmin && !death.isReleased && (
              <Button
                disabled={isHeld || waits}
                title={isHeld ? AUTOPSY_HOLDS_BODY : undefined}
                onClick={() => setOpen('release')}
              >
                Release body
              </Button>
            )}
          </>
        }
      />
      {oldness}
      <ActionError of={certificate} />
      {death._syncFailed && (
        <Alert color="red" mb="md" title="This was not saved">
          {death._syncError || 'The server refused it.'}
        </Alert>
      )}
      <div className="de-states">
        <State name="Body" state={place} detail={since.filter(Boolean).join(' · ')} />
        <State
          name="Certificate"
          state={state.label}
          detail={
            state.status === 'Pending' && state.canGenerate
              ? `${waits ? 'Can be issued once the registration is sent' : 'Can be issued'} · ${state.detail.startsWith('Doctor') ? 'no doctor recorded' : `certified by ${state.detail}`}`
              : state.detail
          }
        />
        <section aria-label="Autopsy">
          <h2>Autopsy</h2>
          <b>{death.autopsy ? POSTMORTEM_STATUSES.label(death.autopsy.status) : 'None ordered'}</b>
          <small>
            {death.autopsy && onAutopsy ? (
              <Button variant="subtle" size="compact-xs" ml={-8} onClick={() => onAutopsy(death.autopsy!.id)}>
                Open case {death.autopsy.caseNumber}
              </Button>
            ) : (
              death.autopsy?.caseNumber
            )}
            {holding && death.autopsy && !onAutopsy ? ' · ' : ' '}
            {holding}
          </small>
        </section>
      </div>
      <div className="de-sheet">
        <div>
          <AfterRegistration
            key={death._id}
            death={death}
            mayAct={rights.mayChange}
            onChooseBay={rights.mayChange ? () => setOpen('bay') : undefined}
            onComplete={rights.mayChange ? () => setOpen('complete') : undefined}
            onOrderAutopsy={isAdmin ? () => setOpen('autopsy') : undefined}
          />
          <Below of={[record]}>
            <PageCard title="Next of kin">
              {death.nextOfKin.length > 0 ? (
                <FactList
                  facts={death.nextOfKin.map(({ name, relation, phone }, at) => [
                    KIN_RELATIONS.label(relation) || `Next of kin ${at + 1}`,
                    [name, phone].filter(Boolean).join(', '),
                  ])}
                />
              ) : (
                'Nobody is recorded.'
              )}
            </PageCard>
            {isAdmin && !death.isIssued && !death.isReleased && !waits && !wasExamined && (
              <div>
                <ActionError of={mistake} />
                <Button
                  variant="subtle"
                  color="gray"
                  size="compact-sm"
                  loading={mistake.busy}
                  onClick={() =>
                    mistake.ask({ deathId: death._id, patientId: death.patientId, name: death.name })
                  }
                >
                  Recorded by mistake
                </Button>
              </div>
            )}
          </Below>
        </div>
        <div>
          <PageCard title="Cause of death">
            <ol className="de-cause">
              {(death.causes.chain.length > 0 ? death.causes.chain : ['Not recorded']).map(cause => (
                <li key={cause}>{cause}</li>
              ))}
            </ol>
            <FactList
              facts={[
                ['Contributing', death.causes.contributing, true],
                ['Code', death.icdCode && `ICD-10 ${death.icdCode}`],
                ['Manner', death.manner || 'Not recorded'],
                ['Place', death.place],
                ['Died', `${diedText(death.diedAt)}${death.age && ` (${death.age})`}`],
                ['Address', death.address],
                ['Nationality', death.nationality],
                ['Certified by', formatCertifierName(death.certifiedBy, staff)],
                [
                  'Witness',
                  death.witnessName &&
                    `${death.witnessName}${death.witnessDesignation && ` (${death.witnessDesignation})`}`,
                ],
                ['Notes', death.clinicalNotes, true],
              ]}
            />
          </PageCard>
          <MedicationHistory key={death.patientId} patientId={death.patientId} />
        </div>
      </div>
      {open === 'release' && <ReleaseBodyDialog death={death} onClose={close} />}
      {open === 'complete' && <CompleteDialog death={death} onClose={close} />}
      {open === 'bay' && <BayDialog death={death} onClose={close} />}
      {open === 'autopsy' && (
        <AutopsyOrderDialog
          mode="order"
          death={death}
          first={wish.read()}
          onDone={() => {
            // The wish is dropped only once the order is done. Closing the dialog without ordering
            // leaves it in place, so the next opening starts from it again.
            wish.remove();
            close();
          }}
          onClose={close}
        />
      )}
    </>
  );
}
