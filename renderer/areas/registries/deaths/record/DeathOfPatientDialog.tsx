/*
 * Shows the death of one patient as a short list of facts, with buttons for the autopsy report and
 * the issued certificate where these exist. The patient id leads to the death through a search by
 * name and, failing that, through all death records. The row found feeds the facts, the footer and
 * the save action alike. The report opens in a modal beside the dialog, so the dialog stays
 * mounted beneath it.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { FactList } from '#ui/page/FactList';
import { AutopsyReportModal } from '../../postmortem/report/AutopsyReportModal';
import type { DeceasedListRow } from '../../services/death';
import {
  certificateStateOf,
  diedText,
  formatCertifierName,
  getBodyCustodyState,
} from '../../services/deathRules';
import { registryService } from '../../services/registryService';
import { saveRecordDocumentPdf } from '../../shared/recordDocument';

interface DeathOfPatientDialogProps {
  /**
   * Decides whose death is shown; the name only narrows the search and fills the subtitle.
   */
  patientId: string;
  name: string;
  onClose: () => void;
}

async function findDeath(patientId: string, name: string, signal?: AbortSignal) {
  // Compares ids and not names, so a namesake among the rows is passed over.
  const isTheirs = (death: DeceasedListRow) => death.patientId === patientId;
  // At most 100 rows come back. If more people match the name, the death may be missing here and
  // is then found among all records.
  const { rows } = await registryService.listDeaths({ search: name, limit: 100 }, signal);
  // Under another name, or registered on this device, the search does not know them.
  const found =
    rows.find(isTheirs) ?? (await registryService.fetchAllDeathRecords(signal)).rows.find(isTheirs);
  // The wrapper keeps "looked and found nothing" apart from "not loaded yet": the first gives {
  // death: undefined }, which isEmpty below turns into the text about a missing registration.
  return { death: found };
}

/** What the register says of somebody whose record is open, and the certificate once it is issued. */
export function DeathOfPatientDialog({ patientId, name, onClose }: DeathOfPatientDialogProps) {
  const found = useLoaded({
    choice: [patientId],
    // Hands the signal on to both requests, so an abort reaches whichever of them is running.
    load: signal => findDeath(patientId, name, signal),
    changes: ['deaths', 'postmortems'],
  });
  const death = found.data?.death;
  // The id of the autopsy whose report is open; undefined keeps the modal closed.
  const [report, setReport] = useState<string>();
  const save = useAction(
    async () => death && saveRecordDocumentPdf('death_certificate', death._id, 'Death Certificate'),
    { done: false, failed: 'Failed to generate Death Certificate.' },
  );
  return (
    <>
      <Dialog
        title="Death record"
        sub={name}
        onClose={onClose}
        foot={
          (death?.isIssued || death?.autopsy?.isAttached) && (
            <>
              {death?.autopsy?.isAttached && (
                <Button variant="default" onClick={() => setReport(death.autopsy?.id)}>
                  Autopsy report
                </Button>
              )}
              {death?.isIssued && (
                <SaveFileButton of={save} variant="filled">
                  Save certificate
                </SaveFileButton>
              )}
            </>
          )
        }
      >
        <ActionError of={save} />
        <Loaded
          from={found}
          failed="The register of deaths could not be loaded."
          isEmpty={data => !data.death}
          empty="This death is not registered yet."
        >
          {() =>
            death && (
              <FactList
                facts={[
                  ['Registration', death.registrationNumber],
                  ['Died', diedText(death.diedAt)],
                  ['Cause of death', death.causes.chain.join(', due to ') || 'Not recorded', true],
                  ['Contributing', death.causes.contributing, true],
                  ['Manner', death.manner],
                  ['Certified by', formatCertifierName(death.certifiedBy)],
                  ['Certificate', certificateStateOf(death, { isNurse: true }).label],
                  ['Body', getBodyCustodyState(death).status.replace('Assign Bay', 'In the morgue')],
                ]}
              />
            )
          }
        </Loaded>
      </Dialog>
      {report && <AutopsyReportModal postmortemId={report} onClose={() => setReport(undefined)} />}
    </>
  );
}
