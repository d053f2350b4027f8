/*
 * Opens one inspection either as a form to fill in or as a finished record to read and print. The
 * outer dialog loads it, and the choice between the two is made once, when the inspection first
 * arrives. The form keeps its entries in a draft that is checked, turned into the request's fields
 * and sent to complete the inspection. Marking it started is a separate action that refreshes the
 * loaded inspection without touching the draft. Both views share the heading and the picture of
 * what was reported.
 */
import { Alert, Button, Input, Select, Textarea } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { LineItemsEditor } from '#ui/inputs/LineItemsEditor';
import { cleanLineItems } from '#ui/inputs/lineItems';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import type { EntryProps } from '../dialogs';
import { editedLines, knownParts } from '../procurement/editedLines';
import type { MaintenanceInspection } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, stillUploading } from '../shared/attached';
import { toOptions, withKept } from '../shared/choices';
import { FileList } from '../shared/FileList';
import { FileUploader } from '../shared/FileUploader';
import { Reported } from '../shared/Reported';
import { fileNameOf, formatMaintenanceWhen, fromDateTimeLocal, toDateTimeLocal } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import {
  INSPECTION_OUTCOMES,
  isFinished,
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STATUS_LABELS,
} from '../vocabulary';
import { inStoreOf, inspectionProblems } from './inspectionRules';
import '../maintenance.css';

/**
 * Explains under the Next step chips what the chosen outcome sets in motion. The keys have to
 * match the outcome values; an outcome without an entry simply has no explanation.
 */
const WHAT_FOLLOWS: Readonly<Record<string, string>> = {
  work_order: 'The supervisor issues a work order with this scope.',
  procurement: 'A purchase is begun with these materials; the work is done once they are here.',
  no_work: 'Whoever asked is told why and asked to confirm; without an answer it closes by itself.',
};

/** What a technician found, and what has to follow. */
export function InspectionReportDialog({ id, onClose }: EntryProps) {
  // The id is part of the choice, so another inspection is another load and not a refresh of this
  // one.
  const loaded = useLoaded({
    choice: [id],
    load: signal => maintenanceService.getInspection(id, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  const inspection = loaded.data;
  // Only the waiting and the failed state are drawn here, inside a dialog that can already be
  // closed. Loaded has nothing to render for its data, because once there is data this branch is
  // left.
  if (!inspection)
    return (
      <Dialog title="Inspection report" size={860} onClose={onClose}>
        <Loaded from={loaded} failed="The inspection could not be loaded.">
          {() => null}
        </Loaded>
      </Dialog>
    );
  // The whole loaded state goes along as reload, since the form needs nothing of it but its reload
  // method.
  return <Report inspection={inspection} reload={loaded} onClose={onClose} />;
}

/**
 * Chooses the view at the first render and then holds on to it. The state has no setter, so a
 * refresh that brings a completed status does not replace the form and the text in it; the form
 * shows a warning instead.
 */
function Report(props: ReportFormProps) {
  const { status, savedHere } = props.inspection;
  // Whoever is typing goes on: a colleague may record the same inspection meanwhile.
  const [isForm] = useState(!isFinished(status) && savedHere !== 'completed');
  return isForm ? <ReportForm {...props} /> : <Recorded {...props} />;
}

/**
 * The request may be absent, so the badge and both parts of the second line are optional. With
 * only a location, that line is the location alone, without a stray separator.
 */
const headOf = ({ number, request }: MaintenanceInspection) => ({
  title: (
    <span className="mt-title">
      {number} for {request?.number} {request && <MAINTENANCE_PRIORITY_LABELS.Badge of={request.priority} />}
    </span>
  ),
  sub: [request?.location, request?.description].filter(Boolean).join(' · '),
});

/**
 * The readable record, without any way to change it. Missing facts are spelled out as Not
 * recorded, so a gap is not mistaken for a loading fault. An estimate of 0 hours is a recorded
 * value and is shown as such, since only undefined counts as missing.
 */
function Recorded({ inspection, onClose }: ReportFormProps) {
  const { tz } = useWorkshop();
  // The report is loaded by the preview, which exists only while this is true.
  const [isPrinting, setPrinting] = useState(false);
  const { number, status, materials, attachments, estimatedHours } = inspection;
  // Saved on this computer while the loaded status is not yet completed. The notice then takes the
  // place of the status badge, which would still show the old state, and Print is not offered
  // because it asks for the completed status.
  const isWaiting = status !== 'completed' && inspection.savedHere === 'completed';
  return (
    <Dialog
      {...headOf(inspection)}
      size={760}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          {status === 'completed' && (
            <Button leftSection={<IconPrinter size={16} />} onClick={() => setPrinting(true)}>
              Print
            </Button>
          )}
        </>
      }
    >
      <div className="mt-form">
        {isWaiting ? (
          <Alert color="warning">Recorded on this computer. It is sent when the connection returns.</Alert>
        ) : (
          <div>
            <MAINTENANCE_STATUS_LABELS.Badge of={status} />
          </div>
        )}
        {inspection.request && <Reported of={inspection.request} zone={tz} />}
        <FactList
          facts={[
            ['Inspected by', inspection.inspectorName || 'Not recorded'],
            ['Done', formatMaintenanceWhen(inspection.doneAt, tz) || 'Not recorded'],
            ['Recorded by', inspection.recordedByName],
            ['Contractor needed', inspection.contractorNeeded ? 'Yes' : 'No'],
            ['Estimated labour', estimatedHours === undefined ? 'Not recorded' : `${estimatedHours} hours`],
            ['Next step', INSPECTION_OUTCOMES.label(inspection.outcome) || 'Not recorded'],
            ['What was found', inspection.findings || 'Not recorded', true],
            ['Scope of work', inspection.scope || 'Not recorded', true],
          ]}
        />
        {materials.length > 0 && (
          <table className="mt-lines">
            <thead>
              <tr>
                <th>Materials, parts or equipment</th>
                <th>Qty</th>
                <th>Unit</th>
              </tr>
            </thead>
            <tbody>
              {materials.map(({ id, name, qty, unit }) => (
                <tr key={id || name}>
                  <td>{name}</td>
                  <td>{qty}</td>
                  <td>{unit}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
        {attachments.length > 0 && <FileList files={attachments} zone={tz} />}
      </div>
      {isPrinting && (
        <PdfPreviewModal
          title={`Inspection report ${number}`}
          fileName={fileNameOf(number)}
          load={() => maintenanceService.reportPdf('inspection-form', { id: inspection._id })}
          onClose={() => setPrinting(false)}
        />
      )}
    </Dialog>
  );
}

/**
 * Shared by the form and the record, so that the choice between them can pass everything on
 * unchanged.
 */
interface ReportFormProps {
  inspection: MaintenanceInspection;
  /**
   * Any object with a reload method will do; here it is the state of the load above.
   */
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The form itself. Its draft starts from what the inspection already holds, and later refreshes
 * show in the parts read directly from the inspection, such as the warning about a colleague and
 * the Mark started button.
 */
function ReportForm({ inspection, reload, onClose }: ReportFormProps) {
  const { workers, me, currency, tz } = useWorkshop();
  // The form does not wait for the parts. Until they are here the editor gets no stock lookup, and
  // materials can still be entered.
  const parts = useLoaded({ load: maintenanceService.parts });
  const { _id, number } = inspection;
  // The choice of inspectors is made up of the workers, so the person signed in may be proposed
  // only when they are one of them. Otherwise the field would begin with an id that has no name in
  // the list.
  const isWorker = workers.some(worker => worker._id === me.id);
  // The reload is what makes the button go away: it is drawn only while the inspection has no
  // startedAt. Starting is optional here, as completing does not ask for it.
  const start = useAction(() => maintenanceService.startInspection(_id, `Inspection ${number} started`), {
    done: `${number} started.`,
    reload,
  });
  // Starting values, with what was recorded before taking precedence over the defaults. The time
  // begins at now, the inspector at the person signed in if they are a worker, and the next step
  // at a work order. An unknown estimate is an empty text, which keeps it apart from 0. Photos
  // begin empty, so the list holds only files added in this form.
  const draft = useDraft({
    first: {
      inspectorId: inspection.inspectorId || (isWorker ? me.id : ''),
      at: toDateTimeLocal(),
      findings: inspection.findings,
      scope: inspection.scope,
      materials: editedLines(inspection.materials),
      contractor: inspection.contractorNeeded ? 'yes' : 'no',
      estimatedHours: (inspection.estimatedHours ?? '') as number | '',
      photos: [] as Attached[],
      outcome: inspection.outcome || 'work_order',
    },
    // The rules for the fields come first, and the photos add a message of their own while one is
    // still uploading. The key is added only when there is a message, because spreading an empty
    // result adds nothing; a photos key without text could pass for an error.
    check: form => ({
      ...inspectionProblems(form),
      ...(stillUploading(form.photos) && { photos: stillUploading(form.photos) }),
    }),
    // Translates the form into what the service takes. An unchosen inspector is left out
    // altogether, while an empty estimate is sent as null and 0 stays 0, which is why it is
    // compared with '' and not tested for truth. The local time is converted back by the
    // counterpart of the function that filled the field. The inspector's name goes along
    // separately and is undefined when the id is not among the workers.
    save: ({ inspectorId, at, materials, contractor, estimatedHours, photos, findings, scope, outcome }) =>
      maintenanceService.completeInspection(
        _id,
        {
          ...(inspectorId && { inspectorId }),
          at: fromDateTimeLocal(at),
          findings,
          scope,
          outcome,
          materials: cleanLineItems(materials),
          contractorNeeded: contractor === 'yes',
          attachments: attachedBody(photos),
          estimatedHours: estimatedHours === '' ? null : estimatedHours,
        },
        `Inspection ${number} recorded`,
        workers.find(worker => worker._id === inspectorId)?.name,
      ),
    // A purchase is mentioned only when the answer carries its number; without one the message
    // ends after "recorded."
    done: ({ procurementNumber }) =>
      `${number} recorded.${procurementNumber ? ` ${procurementNumber} opened for the materials.` : ''}`,
    onDone: onClose,
  });
  // The key contains the inspection's id, so text kept for one inspection does not turn up in
  // another. Only the two long texts are named here; materials, photos and the other fields are
  // not part of it.
  useKeptDraft(`inspection ${_id}`, draft, ['findings', 'scope']);
  // These are read by hand because their inputs take a value and a change handler instead of
  // draft.field. The outcome also decides whether the scope is marked as required and which
  // explanation is shown.
  const { materials, outcome, photos, contractor } = draft.values;
  // The recorded inspector is handed to the choice beside the current workers, so that someone who
  // is no longer among them can still be shown by name.
  return (
    <FormDialog
      {...headOf(inspection)}
      size={860}
      draft={draft}
      submit="Complete inspection"
      onClose={onClose}
    >
      <div className="mt-form">
        <ActionError of={start} />
        {inspection.request && <Reported of={inspection.request} zone={tz} />}
        {inspection.status === 'completed' && (
          <Alert color="warning">
            {inspection.recordedByName} has recorded this inspection meanwhile. Copy what you still need.
          </Alert>
        )}
        {!inspection.startedAt && (
          <div>
            <Button variant="default" size="xs" loading={start.busy} onClick={() => start.run()}>
              Mark started
            </Button>
          </div>
        )}
        <div className="mt-row">
          <Select
            label="Inspected by"
            placeholder="Choose"
            clearable
            data={toOptions(
              withKept(workers, [{ _id: inspection.inspectorId, name: inspection.inspectorName }]),
            )}
            {...draft.field('inspectorId')}
          />
          <DateTimeInput label="When" {...draft.field('at')} />
        </div>
        <Textarea label="What was found" withAsterisk autosize minRows={3} {...draft.field('findings')} />
        <Textarea
          label="Scope of work"
          placeholder={outcome === 'no_work' ? 'Not needed when no work is needed' : 'What needs doing'}
          withAsterisk={outcome !== 'no_work'}
          autosize
          minRows={2}
          {...draft.field('scope')}
        />
        <LineItemsEditor
          label="Materials, parts or equipment"
          currency={currency}
          items={knownParts(parts.data)}
          inStore={parts.data && (name => inStoreOf(parts.data!, name))}
          lines={materials}
          onChange={next => draft.change({ materials: next })}
          empty="Nothing is needed so far."
          error={draft.field('materials').error as string | undefined}
        />
        <div className="mt-row">
          <Input.Wrapper label="Contractor needed" labelElement="div">
            <ChoiceChips
              label="Contractor needed"
              size="sm"
              options={[
                { value: 'no', label: 'No' },
                { value: 'yes', label: 'Yes' },
              ]}
              value={contractor}
              onChange={next => draft.change({ contractor: next })}
            />
          </Input.Wrapper>
          <NumberField label="Estimated labour (hours)" min={0} {...draft.field('estimatedHours')} />
          <FileUploader
            label="Photos"
            kind="photo"
            button="Add photos"
            files={photos}
            onChange={files => draft.change({ photos: files })}
            error={draft.field('photos').error as string | undefined}
          />
        </div>
        <Input.Wrapper
          label="Next step"
          description={WHAT_FOLLOWS[outcome]}
          inputWrapperOrder={['label', 'input', 'description']}
          labelElement="div"
        >
          <ChoiceChips
            label="Next step"
            size="sm"
            options={INSPECTION_OUTCOMES.options}
            value={outcome}
            onChange={next => draft.change({ outcome: next })}
          />
        </Input.Wrapper>
      </div>
    </FormDialog>
  );
}
