/*
 * Issues a new work order or plans an existing one with the same form. For a request, the outer
 * component first loads a template and mounts the form only once it has arrived, because the draft
 * takes its first values from it. The form then merges the existing order, the template and
 * defaults into one set of values, checks them, and turns empty entries into null for the service.
 * Without a request or an existing order it is a free-standing job, and only then are the assets
 * loaded and offered for choice.
 */
import { Alert, Select, Textarea, TextInput } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import type { ActionOptions } from '#ui/data/useAction';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import type {
  MaintenanceInspection,
  MaintenanceWorkOrder,
  WorkOrderTemplate,
} from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, stillUploading } from '../shared/attached';
import { withKept } from '../shared/choices';
import { FileUploader } from '../shared/FileUploader';
import { PriorityAndTrade } from '../shared/PriorityAndTrade';
import { formatMaintenanceWhen } from '../shared/times';
import { WorkerPicker } from '../shared/WorkerPicker';
import { useWorkshop } from '../shared/workshop';
import '../maintenance.css';

interface IssueWorkOrderDialogProps {
  /** The request that the job is for. */
  requestId?: string;
  /** Plans this one anew. */
  existing?: MaintenanceWorkOrder;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
  /**
   * When given, this is called in place of onClose after a successful save, so the caller has to
   * close the dialog itself. It runs after planning as well as after issuing.
   */
  onIssued?: (order: MaintenanceWorkOrder) => void;
}

/** Who does which work, where, when and how safely. */
export function IssueWorkOrderDialog(props: IssueWorkOrderDialogProps) {
  const { requestId, onClose } = props;
  // Loads only when there is a request; `when` is also what makes the non-null assertion in load
  // sound.
  const template = useLoaded({
    choice: [requestId],
    when: requestId !== undefined,
    load: signal => maintenanceService.template(requestId!, signal),
    every: 0,
  });
  // Tests for data and not for a loading state, so the form stays mounted as long as a template is
  // there. Unmounting it would throw away what was typed.
  if (requestId !== undefined && !template.data)
    return (
      <Dialog title="Issue a work order" size={860} onClose={onClose}>
        <Loaded from={template} failed="The request could not be loaded.">
          {() => null}
        </Loaded>
      </Dialog>
    );
  // Planning and free-standing jobs without a request arrive here directly, with an undefined
  // template.
  return <WorkOrderForm {...props} template={template.data} />;
}

/** "inspected 5 Mar, 14:30 by Tom Aihi" */
const inspectedText = ({ doneAt, inspectorName }: MaintenanceInspection, zone?: string): string =>
  ['inspected', formatMaintenanceWhen(doneAt, zone), inspectorName && `by ${inspectorName}`]
    .filter(Boolean)
    .join(' ');

/**
 * An existing order comes before the template, and the template before the default. `??` lets a
 * deliberately empty scope or location of an existing order stand, while priority uses `||`
 * because it must end up with a value, 'routine' at the last. A stored planned date is kept;
 * without one the form proposes today, unless the order waits for parts, when it stays blank.
 * People, contractor, start time and safety come from an existing order only.
 */
const orderForm = (
  existing: MaintenanceWorkOrder | undefined,
  template: WorkOrderTemplate | undefined,
  today: string,
) => ({
  title: existing?.title ?? template?.title ?? '',
  location: existing?.location ?? template?.location ?? '',
  scope: existing?.scope ?? template?.scope ?? '',
  priority: existing?.priority || template?.request?.priority || 'routine',
  trade: existing?.trade ?? template?.request?.trade ?? '',
  assetId: existing?.assetId ?? template?.request?.assetId ?? '',
  assignedIds: existing?.assigned.map(({ _id }) => _id) ?? [],
  contractor: existing?.contractor ?? '',
  // Nobody knows yet when the parts arrive.
  plannedDate:
    existing?.plannedDate || (template?.waitsForParts || existing?.status === 'waiting_parts' ? '' : today),
  plannedStart: existing?.plannedStart ?? '',
  estimatedHours: (existing?.estimatedHours ?? template?.estimatedHours ?? '') as number | '',
  safety: existing?.safety ?? '',
  files: [] as Attached[],
});
/**
 * Derived from the function, so a field added to the form's values reaches the type without a
 * second declaration.
 */
type OrderForm = ReturnType<typeof orderForm>;

function WorkOrderForm(props: IssueWorkOrderDialogProps & { template?: WorkOrderTemplate }) {
  const { requestId, existing, template, reload, onClose, onIssued } = props;
  const { workers, tz, currency } = useWorkshop();
  const { day: today } = useFacilityClock(tz);
  // A job tied to a request takes its asset from the template, and an existing order keeps its
  // own, so the asset choice appears only when neither is given.
  const isFree = !existing && !requestId;
  const assets = useLoaded({ when: isFree, load: maintenanceService.assets });
  // The empty object lets the destructuring work without a template, and `materials` falls back to
  // an empty list so its length can be read below.
  const { request, inspection, materials = [], waitsForParts, procurement } = template ?? {};
  const draft = useDraft({
    first: orderForm(existing, template, today),
    ...(existing && {
      meanwhile: {
        // Reads the order afresh and passes it through the same function as the first values, so
        // both have the same fields and defaults and can be compared one by one.
        read: async () => orderForm(await maintenanceService.getWorkOrder(existing._id), undefined, today),
        parts: [
          {
            label: 'Assigned to',
            fields: ['assignedIds'] as const,
            // Turns the ids into names a person can read. They come out in the order of the
            // workers list, not in the order they were picked.
            text: (form: OrderForm) =>
              workers
                .filter(({ _id }) => form.assignedIds.includes(_id))
                .map(({ name }) => name)
                .join(', '),
          },
        ],
      },
    }),
    // Blank spaces do not count as a title or a location, and a file still uploading holds the
    // save back.
    check: ({ title, location, files }) => ({
      ...(!title.trim() && { title: 'What is to be done?' }),
      ...(!location.trim() && { location: 'Where?' }),
      ...(stillUploading(files) && { files: stillUploading(files) }),
    }),
    // The fields named here need converting or separate handling. Everything else, that is title,
    // location, scope, priority and assignedIds, passes through `order` unchanged.
    save: ({
      files,
      trade,
      assetId,
      contractor,
      plannedDate,
      plannedStart,
      estimatedHours,
      safety,
      ...order
    }) => {
      // Empty text is sent as null. Hours are compared with '' instead of using `||`, so an
      // estimate of 0 is sent as 0 and only an empty field becomes null.
      const body = {
        ...order,
        trade: trade || null,
        contractor: contractor || null,
        safety: safety || null,
        plannedDate: plannedDate || null,
        plannedStart: plannedStart || null,
        estimatedHours: estimatedHours === '' ? null : estimatedHours,
        attachments: attachedBody(files),
      };
      // Planning sends the body alone, without the asset. Issuing adds the request and the asset
      // when they are set; for a request the asset comes from the template, although the form
      // shows no field for it.
      return existing
        ? maintenanceService.plan(existing._id, body)
        : maintenanceService.issue({
            ...body,
            ...(requestId && { workRequestId: requestId }),
            ...(assetId && { assetId }),
          });
    },
    done: existing ? order => `${existing.number} ${order.plannedDate ? 'planned' : 'saved'}.` : false,
    reload,
    // Exactly one of the two callbacks runs, so a caller that passes onIssued can go on to show
    // the saved order without onClose firing as well.
    onDone: order => {
      if (onIssued) onIssued(order);
      else onClose();
    },
  });
  const { priority, assignedIds, files } = draft.values;
  return (
    <FormDialog
      title={existing ? `Plan ${existing.number}` : 'Issue a work order'}
      sub={request && `${request.number}, ${inspection ? inspectedText(inspection, tz) : 'not inspected'}`}
      size={860}
      draft={draft}
      submit={existing ? 'Save plan' : 'Issue work order'}
      onClose={onClose}
    >
      <div className="mt-form">
        {waitsForParts && (
          <Alert color="warning">
            {procurement?.number} is not complete yet, so the work order waits for parts. It is ready to
            schedule when everything has arrived.
          </Alert>
        )}
        <div className="mt-row">
          <TextInput label="Work" withAsterisk {...draft.field('title')} />
          <TextInput label="Location" withAsterisk {...draft.field('location')} />
        </div>
        <Textarea label="Scope of work" autosize minRows={2} {...draft.field('scope')} />
        {materials.length > 0 && (
          <table className="mt-lines">
            <thead>
              <tr>
                <th>Materials from the inspection</th>
                <th>Qty</th>
              </tr>
            </thead>
            <tbody>
              {materials.map(({ id, name, qty, unit }) => (
                <tr key={id || name}>
                  <td>{name}</td>
                  <td>
                    {qty} {unit}
                  </td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
        <div className="mt-row" data-wide={isFree || undefined}>
          <PriorityAndTrade draft={draft} known={existing?.trade ?? request?.trade} />
          {isFree && (
            <Select
              label="Asset"
              placeholder="None"
              clearable
              searchable
              description={assets.error ? 'The assets could not be loaded.' : undefined}
              data={(assets.data ?? []).map(({ _id, code, name }) => ({
                value: _id,
                label: `${code} ${name}`,
              }))}
              {...draft.field('assetId')}
            />
          )}
        </div>
        <WorkerPicker
          label="Assigned to"
          workers={withKept(workers, existing?.assigned)}
          value={assignedIds}
          onChange={ids => draft.change({ assignedIds: ids })}
        />
        <div className="mt-row">
          <TextInput
            label="Or contractor"
            description={inspection?.contractorNeeded && 'Needed, says the inspection'}
            inputWrapperOrder={['label', 'input', 'description', 'error']}
            {...draft.field('contractor')}
          />
          <DateInput label="Planned date" max="" {...draft.field('plannedDate')} />
          <TimeInput label="Start time" {...draft.field('plannedStart')} />
          <NumberField label="Estimated hours" min={0} {...draft.field('estimatedHours')} />
        </div>
        <TextInput
          label="Safety"
          placeholder="For example, isolate power at the board"
          description="Read by whoever starts the job"
          {...draft.field('safety')}
        />
        <FileUploader
          label="Files"
          button="Add drawings or photos"
          files={files}
          onChange={next => draft.change({ files: next })}
          error={draft.field('files').error as string | undefined}
        />
        {priority === 'emergency' && (
          <Alert color="critical">Emergency: the people assigned get an urgent notification now.</Alert>
        )}
        <p className="mt-quiet">Currency {currency}. The requester is told when the work is planned.</p>
      </div>
    </FormDialog>
  );
}
