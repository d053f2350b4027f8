/*
 * Offers the papers of a referral as a row of buttons, each one a task that resolves to the
 * sentence shown when it is done. A single action runs the tasks, so all the buttons are disabled
 * while one is busy, and its result or error appears below them. Papers come from the server; the
 * letter alone can also be built here when the connection fails. An empty sentence means that
 * there is nothing to report.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { asText, idOf, listOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { type Question, usePrompt } from '#ui/dialogs/usePrompt';
import { saveFile } from '#ui/files/saveFile';
import type { Referral } from '../../services/referral';
import { referralReportsService } from '../../services/referralReportsService';
import { referralsService } from '../../services/referralsService';
import { CaseSection } from '../CaseSection';
import {
  fhirFileName,
  isNetworkFailure,
  referralDocumentFileName,
  referralDocumentKinds,
} from './documentRules';
import { buildOfflineReferralLetter } from './offlineLetter';

interface ReferralDocumentsSectionProps {
  referral: Referral;
  compact?: boolean;
}

/** The letter alone can be made without the server; a refusal of it is never got round that way. */
async function paperOf(referral: Referral, kind: string, copy?: string): Promise<Blob> {
  try {
    return await referralsService.getDocumentBlob(idOf(referral), kind, { copy });
  } catch (error) {
    // Any other kind, and a letter that the server refused, fails as it did. Only a letter that
    // could not be fetched for lack of a connection goes on to be built here.
    if (kind !== 'letter' || !isNetworkFailure(error)) throw error;
    // It has to be in the page, since an element outside the document has no layout, but far
    // enough to the left not to be seen.
    const letter = buildOfflineReferralLetter(referral);
    letter.style.position = 'fixed';
    letter.style.left = '-10000px';
    document.body.append(letter);
    try {
      // Imported only now, so the PDF code is loaded when a letter is really built here. The
      // import may fail as well, which is why it stands inside the `try`: the letter must leave
      // the page either way.
      const { pdfOf } = await import('#ui/files/pdf');
      return await pdfOf(letter, { margin: 10 });
    } finally {
      letter.remove();
    }
  }
}

async function savePaper(referral: Referral, kind: string, copy?: string): Promise<string> {
  const name = referralDocumentFileName(kind, asText(referral.referralNumber), copy);
  // The paper is complete before `saveFile` is called, so a failed download never gets that far. A
  // file that was not saved gives an empty result, which shows no message and no error.
  const isSaved = await saveFile({ name, content: await paperOf(referral, kind, copy) });
  return isSaved ? `${name} saved.` : '';
}

async function emailPapers(referral: Referral): Promise<string> {
  // Names the recipient by role and sends no address. The number of documents in the message is
  // taken from the answer.
  const sent = await referralsService.emailDocuments(idOf(referral), { to: 'patient' });
  return `Emailed to the patient (${counted(sent.length, 'document')}).`;
}

async function saveBundle(referral: Referral): Promise<string> {
  const bundle = await referralReportsService.getReferralFhir(idOf(referral));
  const content = JSON.stringify(bundle, null, 2);
  const isSaved = await saveFile({
    name: fhirFileName(referral),
    content,
    type: 'application/fhir+json',
  });
  return isSaved ? `FHIR bundle saved (${listOf(bundle.entry).length} resources).` : '';
}

interface Task {
  /**
   * Also the React key and the way to find the running button, so no two tasks of a referral may
   * share one.
   */
  label: string;
  help?: string;
  busy?: string;
  /** Asked first, where nothing brings it back. */
  ask?: Question;
  run: () => Promise<string>;
}

/** The papers of a referral: saved, given to the patient, sent to another system. */
export function ReferralDocumentsSection({ referral, compact = false }: ReferralDocumentsSectionProps) {
  const [result, setResult] = useState('');
  const prompt = usePrompt();
  const work = useAction(
    (task: Task) => {
      // Takes the last message away first, or "saved" would stand there while the next task runs
      // or after it has failed.
      setResult('');
      return task.run();
    },
    { done: false, failed: 'That did not work. Please try again.', onDone: setResult },
  );
  const kinds = referralDocumentKinds(referral);
  // Comes after the hooks, which must run on each render. A referral without an id or without
  // papers, such as a draft, shows no section at all.
  if (!idOf(referral) || kinds.length === 0) return null;

  // Fitted into two sentences below, so that they promise the medical history only when it is one
  // of the papers.
  const withHistory = kinds.some(each => each.kind === 'history') ? ' and medical history' : '';
  const start = async (task: Task) => {
    // A task without a question starts at once; one with a question starts only after a yes.
    if (!task.ask || (await prompt.confirm(task.ask))) void work.run(task);
  };
  const tasks: Task[] = [
    ...kinds.map(({ kind, label, help }) => ({
      label: `Save ${label.toLowerCase()}`,
      help,
      run: () => savePaper(referral, kind),
    })),
    {
      label: 'Patient copy',
      help: 'Watermarked, without the reply slip',
      run: () => savePaper(referral, 'letter', 'patient'),
    },
    {
      label: 'Email to patient',
      busy: 'Sending…',
      ask: {
        title: `Email the papers to ${referral.patientName || 'the patient'}?`,
        message: `The referral letter${withHistory} go${withHistory ? '' : 'es'} to the address on the patient’s record.`,
        confirmLabel: 'Email',
      },
      run: () => emailPapers(referral),
    },
    {
      label: 'FHIR export',
      help: 'For exchange with another system (HL7 FHIR R4)',
      run: () => saveBundle(referral),
    },
  ];
  // The label of the task at work, undefined when there is none. That button alone changes its
  // text, to the task's own wording or "Preparing…".
  const running = work.running?.[0].label;
  return (
    <CaseSection title="Documents">
      {referral.channel === 'external' && !compact && (
        <p>
          This facility is outside Velto: give the patient the referral letter{withHistory}, and ask the
          receiving clinician to return the reply slip.
        </p>
      )}
      <div className="rf-tools">
        {tasks.map(task => (
          <Button
            key={task.label}
            size="xs"
            variant="default"
            title={task.help}
            disabled={work.busy}
            onClick={() => start(task)}
          >
            {running === task.label ? (task.busy ?? 'Preparing…') : task.label}
          </Button>
        ))}
      </div>
      <ActionError of={work} mt="sm" mb={0} />
      {result && (
        <p className="rf-hint" role="status" style={{ marginTop: 8 }}>
          {result}
        </p>
      )}
    </CaseSection>
  );
}
