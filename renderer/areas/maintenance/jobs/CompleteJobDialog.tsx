/*
 * Collects what was done on a job and sends it as one completion. A draft holds every value,
 * including the part rows, uploads and record ticks, and the fields write back into it. Part rows
 * are edited through small helpers that replace the list, and the store's parts are loaded
 * alongside to offer choices and to price the rows. Checking, cost totals and the shape of the
 * sent parts come from the job rules, so the figure shown and the rows sent start from the same
 * list. The wording and some options depend on whether the order waits for parts, has a
 * procurement or concerns an asset.
 */
import { Alert, Button, Checkbox, CloseButton, Group, Select, Textarea, TextInput } from '@mantine/core';
import { createUuid } from '#core/offline/uuid';
import type { ActionOptions } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { NumberField } from '#ui/inputs/NumberField';
import type { MaintenanceWorkOrder, StorePart } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, stillUploading } from '../shared/attached';
import { toOptions, withKept } from '../shared/choices';
import { FileUploader } from '../shared/FileUploader';
import { fromDateTimeLocal, toDateTimeLocal } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { ASSET_CONDITIONS, isOutOfUse } from '../vocabulary';
import { boughtParts, costOf, totalCost, type UsedPart, unfinishedPart, usedBody } from './jobRules';
import '../maintenance.css';

interface CompleteJobDialogProps {
  order: MaintenanceWorkOrder;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

/**
 * The first item of each pair is a key of `records` in the draft, and `as const` keeps it a
 * literal type so that `records[name]` type-checks. A new entry here needs the same key among the
 * draft's first values.
 */
const RECORDS = [
  ['asset', 'Asset history'],
  ['drawings', 'Drawings'],
  ['manuals', 'Operation and maintenance manual'],
  ['paper', 'Paper copy filed'],
] as const;

/** What was done, by whom, with which parts. */
export function CompleteJobDialog({ order, reload, onClose }: CompleteJobDialogProps) {
  const { workers, me, currency, settings, isSupervisor, money } = useWorkshop();
  const parts = useLoaded({ load: maintenanceService.parts });
  // While the store loads, or when it fails to, the list is empty instead of undefined. The form
  // then still works, and bought parts can be entered without it.
  const store = parts.data ?? [];
  const { assigned, request, procurement, assetId, asset, number } = order;
  const isOn = (id: string) => assigned.some(({ _id }) => _id === id);
  // The current user need not be in the list of workers; if not, and nobody is assigned, the form
  // does not name them as the one who did the job.
  const isWorker = workers.some(({ _id }) => _id === me.id);
  // The "Done by" default is tried in order: the current user if assigned, else the first person
  // assigned, else the current user if listed as a worker, else nobody. With Ana and Ben assigned
  // and Cy filling in the form, it starts at Ana. Hours start at the estimate, and an estimate of
  // 0 is kept because `??` replaces only null and undefined. Bought parts come from the list of
  // procurements; the single `procurement` is used only when that list is empty.
  const draft = useDraft({
    first: {
      workDone: '',
      doneById: isOn(me.id) ? me.id : (assigned[0]?._id ?? (isWorker ? me.id : '')),
      finishedAt: toDateTimeLocal(),
      hours: (order.estimatedHours ?? '') as number | '',
      parts: boughtParts(order.procurements.length > 0 || !procurement ? order.procurements : [procurement]),
      otherCost: '' as number | '',
      assetCondition: '',
      invoices: [] as Attached[],
      photos: [] as Attached[],
      records: { asset: assetId !== '', drawings: false, manuals: false, paper: false },
    },
    // A passing test spreads a falsy value and adds no key, so a clean form gives an empty object.
    // unfinishedPart and stillUploading return the message itself, which is why each is both the
    // condition and the text. An upload still in progress blocks completion, as its file could not
    // be listed yet.
    check: ({ workDone, parts: used, invoices, photos }) => ({
      ...(!workDone.trim() && { workDone: 'What was done?' }),
      ...(unfinishedPart(used) && { parts: unfinishedPart(used) }),
      ...(stillUploading(invoices) && { invoices: stillUploading(invoices) }),
      ...(stillUploading(photos) && { photos: stillUploading(photos) }),
    }),
    // Hours and other costs treat empty differently: no hours are sent as null, while 0 hours stay
    // 0, and an empty cost is sent as 0. An unset person or asset condition is left out of the
    // body, so "No change" sends no condition at all. `force` goes along only for an order still
    // waiting for parts, matching the warning shown at the top of the form. The last two arguments
    // are a description of the job and the name of whoever did it, with the current user's name
    // when nobody is chosen.
    save: ({ workDone, doneById, finishedAt, hours, otherCost, assetCondition, ...form }) =>
      maintenanceService.completeJob(
        order._id,
        {
          workDone,
          finishedAt: fromDateTimeLocal(finishedAt),
          hours: hours === '' ? null : hours,
          ...(doneById && { doneById }),
          partsUsed: usedBody(form.parts, procurement?.number || 'Other'),
          otherCost: otherCost || 0,
          recordsUpdated: form.records,
          invoices: attachedBody(form.invoices),
          attachments: attachedBody(form.photos),
          ...(assetCondition && { assetCondition }),
          ...(order.status === 'waiting_parts' && { force: true }),
        },
        `Job ${number} completed`,
        workers.find(({ _id }) => _id === doneById)?.name || me.name,
      ),
    done: `${number} completed.${request ? ' The requester is asked to confirm.' : ''}`,
    reload,
    onDone: onClose,
  });
  // The key carries the order's id, so text typed for one job does not turn up in another. Only
  // the description of the work is listed for keeping.
  useKeptDraft(`job ${order._id}`, draft, ['workDone']);
  const { parts: used, otherCost, hours, invoices, photos, records } = draft.values;
  // Merges the given fields into the row with this id and builds a new list. Other rows keep their
  // identity, and an id that matches no row changes nothing.
  const setPart = (id: string, fields: Partial<UsedPart>) =>
    draft.change({ parts: used.map(each => (each.id === id ? { ...each, ...fields } : each)) });
  // The row gets its own id at once, because it has no partId or name until the user fills it in,
  // and editing, removing and React's key all need one. Both sources share one shape: a quantity
  // of 1 and an empty cost, which the user can type only on a bought row.
  const add = (source: UsedPart['source']) =>
    draft.change({
      parts: [...used, { id: createUuid(), source, partId: '', name: '', qty: 1, cost: '' }],
    });
  // The rows are not bound to one draft field the way the text inputs are, so the message is read
  // here and shown once beneath them.
  const partsProblem = draft.field('parts').error as string | undefined;
  // When people are assigned, only a supervisor may name someone else as having done the work.
  // With nobody assigned the choice is open to everyone.
  const isFixed = !isSupervisor && assigned.length > 0;
  return (
    <FormDialog
      title={`Complete ${number}`}
      sub={`${order.location}, ${order.title}`}
      size={860}
      draft={draft}
      submit="Complete job"
      onClose={onClose}
    >
      <div className="mt-form">
        {order.status === 'waiting_parts' && (
          <Alert color="warning">
            This job is still marked as waiting for parts. Completing it records the work anyway.
          </Alert>
        )}
        <Textarea label="What was done" withAsterisk autosize minRows={3} {...draft.field('workDone')} />
        <div className="mt-row">
          <Select
            label="Done by"
            placeholder="Me"
            disabled={isFixed}
            clearable
            data={toOptions(withKept(workers, assigned))}
            {...draft.field('doneById')}
          />
          <DateTimeInput label="Finished" {...draft.field('finishedAt')} />
          <NumberField label="Hours" min={0} {...draft.field('hours')} />
        </div>
        <fieldset className="mt-parts" data-problem={partsProblem ? true : undefined}>
          <legend>Parts used</legend>
          {used.map(part => (
            <PartRow
              key={part.id}
              part={part}
              store={store}
              currency={currency}
              cost={money(costOf(part, store))}
              onChange={fields => setPart(part.id, fields)}
              onRemove={() => draft.change({ parts: used.filter(each => each.id !== part.id) })}
            />
          ))}
          {Boolean(parts.error) && <p className="mt-problem">The Parts Store could not be loaded.</p>}
          {partsProblem && (
            <p role="alert" className="mt-problem">
              {partsProblem}
            </p>
          )}
          <Group gap="xs">
            <Button variant="default" size="xs" onClick={() => add('store')}>
              + From the Parts Store
            </Button>
            <Button variant="default" size="xs" onClick={() => add('bought')}>
              + Bought for this job
            </Button>
          </Group>
        </fieldset>
        <div className="mt-row">
          <NumberField
            label={`Other costs (${currency})`}
            min={0}
            decimals={2}
            {...draft.field('otherCost')}
          />
          {assetId && (
            <Select
              label="Asset condition now"
              description={
                asset &&
                isOutOfUse(asset.condition) &&
                `"${ASSET_CONDITIONS.label(asset.condition)}" until it is changed here`
              }
              placeholder="No change"
              clearable
              data={ASSET_CONDITIONS.options.filter(({ value }) => value !== 'in_repair')}
              {...draft.field('assetCondition')}
            />
          )}
        </div>
        <div className="mt-row">
          {procurement && (
            <FileUploader
              label="Invoice"
              kind="invoice"
              button="Attach the invoice"
              amounts
              currency={currency}
              files={invoices}
              onChange={files => draft.change({ invoices: files })}
              error={draft.field('invoices').error as string | undefined}
            />
          )}
          <FileUploader
            label="Photos after the work"
            kind="photo"
            button="Add photos"
            files={photos}
            onChange={files => draft.change({ photos: files })}
            error={draft.field('photos').error as string | undefined}
          />
        </div>
        <fieldset className="mt-parts">
          <legend>Records updated</legend>
          <Group gap="lg">
            {RECORDS.map(([name, label]) => (
              <Checkbox
                key={name}
                label={label}
                checked={records[name]}
                onChange={event =>
                  draft.change({ records: { ...records, [name]: event.currentTarget.checked } })
                }
              />
            ))}
          </Group>
        </fieldset>
        <Alert color="info">
          Total cost {money(totalCost(used, store, otherCost))}
          {hours !== '' && ` plus ${hours} hours labour`}.
          {request &&
            ` The requester is asked to confirm the fault is fixed; if nobody answers in ${settings.autoCloseDays} days the job closes on its own.`}
        </Alert>
        <p className="mt-quiet">
          Completing updates the work order and procurement registers and the asset's history.
        </p>
      </div>
    </FormDialog>
  );
}

/**
 * A row holds no state of its own: values come in through `part`, and edits go out as changed
 * fields.
 */
interface PartRowProps {
  part: UsedPart;
  store: readonly StorePart[];
  currency: string;
  /**
   * Already formatted as money, and shown only on store rows. A bought row shows an input for
   * `part.cost` instead.
   */
  cost: string;
  /**
   * Takes only the fields that changed; the dialog merges them into the row, so the rest need not
   * be repeated.
   */
  onChange: (fields: Partial<UsedPart>) => void;
  onRemove: () => void;
}

/**
 * The source decides the inputs. A store row picks from the loaded parts and copies the part's
 * name along with its id, and clearing the choice empties both, so the two stay in step. A bought
 * row has a free name and a typed cost, and its partId stays empty.
 */
function PartRow({ part, store, currency, cost, onChange, onRemove }: PartRowProps) {
  const isStored = part.source === 'store';
  // Gives the quantity, cost and remove controls a readable label before a part has been chosen or
  // named.
  const name = part.name || 'this part';
  return (
    <div className="mt-part">
      {isStored ? (
        <Select
          aria-label="Part from the store"
          placeholder="Choose a part"
          searchable
          data={store.map(({ _id, name: title, balance, unit }) => ({
            value: _id,
            label: `${title} (${balance} ${unit})`,
          }))}
          value={part.partId || null}
          onChange={partId =>
            onChange({ partId: partId ?? '', name: store.find(({ _id }) => _id === partId)?.name ?? '' })
          }
        />
      ) : (
        <TextInput
          aria-label="Part that was bought"
          placeholder="Part"
          value={part.name}
          onChange={event => onChange({ name: event.currentTarget.value })}
        />
      )}
      <NumberField
        aria-label={`Quantity of ${name}`}
        min={0}
        value={part.qty}
        onChange={qty => onChange({ qty })}
      />
      {isStored ? (
        <span>{cost}</span>
      ) : (
        <NumberField
          aria-label={`Cost of ${name}`}
          placeholder="Cost"
          unit={currency}
          min={0}
          decimals={2}
          value={part.cost}
          onChange={next => onChange({ cost: next })}
        />
      )}
      <CloseButton aria-label={`Remove ${name}`} onClick={onRemove} />
    </div>
  );
}
