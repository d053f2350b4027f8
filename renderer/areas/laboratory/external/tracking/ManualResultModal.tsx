/*
 * Takes results typed from paper and submits them for one order, be it for the first time or as a
 * correction. The loaded items give the starting entries, and state holds just what was typed over
 * them. A save passes three gates: no upload may be running, the entries must be complete enough
 * for resultsToSend, and a second read of the order must show no conflict with the first. Uploads
 * run on their own, the scanned report into its own state and pictures into the entry of their
 * test.
 */
import { Button, Checkbox, FileButton, Text, Textarea, TextInput } from '@mantine/core';
import { IconFileUpload } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { extractUploadKey, uploads } from '#core/files/uploads';
import { asText, isRecord } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import type { ExternalOrderItem } from '../../services/externalDiagnosticsService';
import {
  externalOrderTrackingService,
  type OrderTrackingRow,
} from '../../services/externalOrderTrackingService';
import { pacsService } from '../../services/pacsService';
import { isImaging } from '../../shared/external/externalOrderRules';
import { isCriticalFlag, RESULT_FLAGS } from '../../shared/external/orderWords';
import { deriveResultFlag } from '../../shared/external/resultFlags';
import { DOMAINS } from '../catalog/catalogRules';
import { ImagingResultFields } from './ImagingResultFields';
import {
  entriesOf,
  isResulted,
  itemsToResult,
  orderedFor,
  paperOf,
  type ResultEntries,
  type ResultEntry,
  resultsToSend,
  savedMeanwhile,
} from './manualResultRules';
import '../external.css';

interface ManualResultModalProps {
  order: OrderTrackingRow;
  user: StoredSessionUser;
  onSaved: () => void;
  onClose: () => void;
}

/**
 * The scanned report once it is uploaded. The key is required; the address is an empty string
 * where the answer has none.
 */
interface Attached {
  key: string;
  url: string;
  name: string;
}

/** Results of a provider that sends none by itself, typed from its paper. */
export function ManualResultModal({ order, user, onSaved, onClose }: ManualResultModalProps) {
  // By item id, and just for tests that somebody has touched; the rest come from the loaded items.
  const [typed, setTyped] = useState<ResultEntries>({});
  const [verifiedBy, setVerifiedBy] = useState('');
  const [summary, setSummary] = useState('');
  const [report, setReport] = useState<Attached>();
  // Read once: what somebody types must not be taken for what another one has saved meanwhile.
  const loaded = useLoaded({
    choice: [order.id],
    load: async signal =>
      itemsToResult((await externalOrderTrackingService.getOrder(order.id, signal)).items),
  });
  // Empty while loading and after a failure, which also keeps the save button disabled.
  const items = loaded.data ?? [];
  // What was typed wins, and it replaces the whole entry of a test. That works because change
  // stores complete entries, not single fields.
  const entries: ResultEntries = { ...entriesOf(items), ...typed };
  // Builds on the newest state instead of the entries of this render, so an upload that ends while
  // somebody types loses nothing: a report text typed meanwhile stays when studyInstanceUid is
  // added. The first change to a test starts from its loaded entry.
  const change = (item: ExternalOrderItem, changes: Partial<ResultEntry>) =>
    setTyped(before => ({
      ...before,
      [item.id]: { ...(before[item.id] ?? entriesOf([item])[item.id]!), ...changes },
    }));

  const attach = useAction(
    async (file: File) => {
      const answer = await uploads.uploadDiagnosticReport(file, order.id);
      // The address may stand in the answer itself or in its data; anything but a record there is
      // read as empty, so the lookup below can't fail.
      const data = isRecord(answer.data) ? answer.data : {};
      const key = extractUploadKey(answer);
      // Without it the result would be saved without its paper, and nobody would know.
      if (!key) throw new Error('Report upload failed');
      setReport({ key, url: asText(answer.url) || asText(data.url), name: file.name });
    },
    { done: false, failed: 'Report upload failed' },
  );
  // A count and not a flag, because two tests can upload at once: when the first ends, 1 is left
  // and saving still has to wait. It is a ref, so save reads the current number and not that of an
  // older render.
  const filing = useRef(0);
  // Belongs to the test it was started for. A failure is not caught here but goes on to the upload
  // action of ImagingResultFields, which shows it.
  const file = async (item: ExternalOrderItem, picture: File) => {
    filing.current += 1;
    try {
      const { studyInstanceUid } = await pacsService.uploadStudy(picture);
      change(item, { studyInstanceUid });
    } finally {
      // Counted down after a failure too; otherwise one broken upload would block saving for as
      // long as the dialog is open.
      filing.current -= 1;
    }
  };
  const save = useAction(
    async () => {
      // Saved now, the result would leave without it.
      if (attach.busy || filing.current > 0)
        throw new Error('A file is still being uploaded. Save the results once it is there.');
      // Made from the entries on screen, before the server is asked, so a problem in them costs no
      // request.
      const { results, problem } = resultsToSend(items, entries);
      if (problem) throw new Error(problem);
      // Read again right before sending. The items loaded at the start are the base of the
      // comparison, so a result that a colleague saved in between can be noticed instead of being
      // overwritten.
      const latest = await externalOrderTrackingService.getOrder(order.id);
      const conflict = savedMeanwhile(items, itemsToResult(latest.items), results);
      if (conflict) throw new Error(conflict);
      // Blank texts are left out. The order of the spreads matters: what paperOf brings comes
      // first, then a newly attached report replaces it. Its reportUrl is set to undefined before
      // the new one is added, so that the address of an older paper can't stay beside the new key.
      return externalOrderTrackingService.submitManualResult(order.id, {
        ...(verifiedBy.trim() && { verifiedBy: verifiedBy.trim() }),
        ...(summary.trim() && { reportText: summary.trim() }),
        ...paperOf(items, results),
        ...(report && { reportKey: report.key, reportUrl: undefined }),
        ...(report?.url && { reportUrl: report.url }),
        results,
      });
    },
    { done: 'Results saved', failed: 'Failed to save results', onDone: onSaved },
  );

  const patient = orderedFor(order);
  // every is true for an empty list, hence the test of the length. One test without a result is
  // enough to keep the title at 'Enter Result'.
  const isCorrection = items.length > 0 && items.every(isResulted);
  // Any touched test counts, even when its text was put back to what it had been.
  const hasTyped = Object.keys(typed).length > 0 || Boolean(verifiedBy || summary || report);
  return (
    <Dialog
      title={`${isCorrection ? 'Edit Result' : 'Enter Result'} — ${order.placerOrderNumber ?? 'Order'}`}
      sub={[patientName(patient), patientNumber(patient), patientAge(patient), order.providerName]
        .filter(Boolean)
        .join(' · ')}
      size={760}
      onClose={onClose}
      onSubmit={() => void save.run()}
      unsaved={hasTyped}
      busy={save.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={save.busy} disabled={items.length === 0}>
            Save Results
          </Button>
        </>
      )}
    >
      <Text size="sm" mb="md">
        Use this only when results arrive on paper or a provider portal (no electronic feed). Enter the
        verified values as reported and they will reach the ordering doctor.
      </Text>
      <ActionError of={save} />
      <ActionError of={attach} />
      <Loaded
        from={loaded}
        failed="Failed to load order details"
        empty="Every test on this order is cancelled."
      >
        {rows => (
          <div className="ed-stack">
            <TextInput
              label="Verified / reported by"
              placeholder={getUserDisplayName(user, 'Your name')}
              value={verifiedBy}
              onChange={event => setVerifiedBy(event.currentTarget.value)}
            />
            {rows.map(item => (
              <section key={item.id} className="ed-card" aria-label={item.name}>
                <h3>
                  {item.name} <DOMAINS.Badge of={isImaging(item) ? 'imaging' : 'lab'} />{' '}
                  {isResulted(item) && (
                    <Text span size="xs" c="dimmed">
                      Saved — edit to correct
                    </Text>
                  )}
                </h3>
                {isImaging(item) ? (
                  <ImagingResultFields
                    entry={entries[item.id]!}
                    onChange={changes => change(item, changes)}
                    onFile={picture => file(item, picture)}
                  />
                ) : (
                  <LabResultFields entry={entries[item.id]!} onChange={changes => change(item, changes)} />
                )}
                <CriticalMark entry={entries[item.id]!} onChange={changes => change(item, changes)} />
              </section>
            ))}
            <Textarea
              label="Overall report summary (optional)"
              autosize
              minRows={2}
              value={summary}
              onChange={event => setSummary(event.currentTarget.value)}
            />
            <div>
              <FileButton
                accept="application/pdf,image/*"
                onChange={file => file && void attach.run(file)}
                disabled={attach.busy}
              >
                {button => (
                  <Button
                    {...button}
                    variant="default"
                    leftSection={<IconFileUpload size={16} />}
                    loading={attach.busy}
                  >
                    Attach scanned report (PDF/image)
                  </Button>
                )}
              </FileButton>{' '}
              {report && (
                <Text span size="sm">
                  ✓ {report.name}
                </Text>
              )}
            </div>
          </div>
        )}
      </Loaded>
    </Dialog>
  );
}

/**
 * Changes carry just the fields that differ; whoever holds the entry merges them into it.
 */
export interface ResultFieldsProps {
  entry: ResultEntry;
  onChange: (changes: Partial<ResultEntry>) => void;
}

/** A value far outside its range is critical by itself; of all else somebody has to say so. */
function CriticalMark({ entry, onChange }: ResultFieldsProps) {
  // A derived mark is shown ticked and locked but not written into the entry. If the value is
  // corrected back into its range, the box returns to what was ticked by hand.
  const isDerived = isCriticalFlag(deriveResultFlag(entry.value, entry.referenceRange));
  return (
    <Checkbox
      mt="sm"
      color="critical"
      label="Critical: the ordering doctor must read it back"
      checked={isDerived || entry.isCritical}
      disabled={isDerived}
      onChange={event => onChange({ isCritical: event.currentTarget.checked })}
    />
  );
}

function LabResultFields({ entry, onChange }: ResultFieldsProps) {
  // Worked out anew at each render from value and range, so it follows the typing and needs no
  // field in the entry.
  const flag = deriveResultFlag(entry.value, entry.referenceRange);
  // Binds one text of the entry to an input: field('unit') shows entry.unit and reports { unit: …
  // }. isCritical is excluded because it is no text and has its own checkbox.
  const field = (name: Exclude<keyof ResultEntry, 'isCritical'>) => ({
    value: entry[name],
    onChange: (event: { currentTarget: { value: string } }) =>
      onChange({ [name]: event.currentTarget.value }),
  });
  return (
    <div className="ed-values">
      <TextInput label="Result value" {...field('value')} />
      <TextInput label="Unit" {...field('unit')} />
      <TextInput label="Reference range" placeholder="e.g. 3.9 - 5.5" {...field('referenceRange')} />
      <div title="Derived from value vs reference range">
        <Text size="xs" c="dimmed" mb={8}>
          Flag (auto)
        </Text>
        <output>{flag ? <RESULT_FLAGS.Badge of={flag} /> : '—'}</output>
      </div>
      <TextInput label="Notes" className="ed-wide" {...field('notes')} />
    </div>
  );
}
