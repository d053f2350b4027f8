/*
 * Raises a purchase as a draft or changes an existing one. The draft holds all field values; on
 * submit they are checked, turned into a request body and sent as a create or an update, depending
 * on `existing`. The store's parts are loaded beside it, both to offer them in the line editor and
 * to link typed names to parts when saving. The note at the bottom is worked out again from the
 * current values on each render, so it follows the total, the prices and the quotes as they are
 * entered.
 */
import { Alert, Select, Textarea, TextInput } from '@mantine/core';
import type { ActionOptions } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { LineItemsEditor } from '#ui/inputs/LineItemsEditor';
import { cleanLineItems, emptyLine, totalOfLines } from '#ui/inputs/lineItems';
import type { ProcurementRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, attachedOf, stillUploading } from '../shared/attached';
import { toOptions, withKept } from '../shared/choices';
import { FileUploader } from '../shared/FileUploader';
import { useWorkshop } from '../shared/workshop';
import { PROCUREMENT_KINDS } from '../vocabulary';
import { asParts, editedLines, knownParts } from './editedLines';
import { approvalNote, isOverLimit, unpricedLine } from './purchaseRules';
import '../maintenance.css';

interface ProcurementRequestFormProps {
  /** Changes this one; else a new draft is raised. */
  existing?: ProcurementRequest;
  /**
   * Sent only when a new purchase is created, like `requestId`; an update leaves both links out of
   * its body.
   */
  inspectionId?: string;
  requestId?: string;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
  /**
   * Takes the place of `onClose` after a save: a caller that passes it has to close or replace the
   * form itself.
   */
  onSaved?: (purchase: ProcurementRequest) => void;
}

/**
 * Stands in the supplier list for "no supplier on record". It exists only within the form and must
 * never be sent as an id, so saving turns it into null.
 */
const BY_NAME = 'by-name';

/** What has to be bought, from whom and why. */
export function ProcurementRequestForm(props: ProcurementRequestFormProps) {
  const { existing, inspectionId, requestId, reload, onClose, onSaved } = props;
  const { settings, suppliers, currency, money, isSupervisor } = useWorkshop();
  // The form does not wait for this. Until the parts arrive the editor has none to offer, and
  // lines saved before then keep what was typed, without a link to a part.
  const parts = useLoaded({ load: maintenanceService.parts });
  // Covers purchases still waiting for a decision as well as approved ones, since a change affects
  // both. It only controls the warning at the top.
  const wasAgreed = existing && ['awaiting_approval', 'approved'].includes(existing.status);
  // `first` is the starting state. A purchase with a supplier name but no id opens with the name
  // field filled, while one with an id leaves that field empty. At least one line is there to type
  // in, even if the stored purchase has none.
  const draft = useDraft({
    first: {
      kind: existing?.kind || 'materials',
      supplierId: existing?.supplierId || BY_NAME,
      supplierName: existing && !existing.supplierId ? existing.supplierName : '',
      lines: existing && existing.lines.length > 0 ? editedLines(existing.lines) : [emptyLine()],
      neededBy: existing?.neededBy ?? '',
      reason: existing?.reason ?? '',
      quotes: attachedOf(existing?.quotes ?? []) as Attached[],
    },
    // A key is present only if its field has a problem, because spreading false adds nothing.
    // Lines are judged after cleaning, so the blank starting line alone does not count as an item.
    // A quote still uploading holds back the save.
    check: ({ lines, quotes }) => ({
      ...(cleanLineItems(lines).length === 0 && { lines: 'Add at least one item with its quantity.' }),
      ...(stillUploading(quotes) && { quotes: stillUploading(quotes) }),
    }),
    save: ({ kind, supplierId, supplierName, lines, neededBy, reason, quotes }) => {
      // Empty fields are sent as null, which lets an update clear what was stored. Supplier id and
      // name exclude each other: choosing from the list drops a name typed earlier, and choosing
      // to type sends the id as null.
      const body = {
        kind,
        lines: asParts(cleanLineItems(lines), parts.data),
        neededBy: neededBy || null,
        reason: reason || null,
        supplierId: supplierId === BY_NAME ? null : supplierId,
        supplierName: supplierId === BY_NAME ? supplierName || null : null,
        quotes: attachedBody(quotes),
      };
      // An update carries the revision the form was opened with, so the server can tell which
      // state the change was based on.
      return existing
        ? maintenanceService.updateProcurement(existing._id, { ...body, revision: existing.revision })
        : maintenanceService.createProcurement({ ...body, inspectionId, requestId });
    },
    done: existing ? `${existing.number} saved.` : false,
    reload,
    onDone: purchase => {
      if (onSaved) onSaved(purchase);
      else onClose();
    },
  });
  const { lines, supplierId, quotes } = draft.values;
  const total = totalOfLines(lines);
  // The first thing the note looks at: while a price is missing it names that item, and the
  // approval note or the total appears only when none is. A draft can be saved without prices all
  // the same, since `check` does not ask for them.
  const unpriced = unpricedLine(cleanLineItems(lines));
  return (
    <FormDialog
      title={existing ? `Change ${existing.number}` : 'Raise a procurement request'}
      sub={`Saved as a draft.${isSupervisor ? ' Send it for approval from the request.' : ''}`}
      size={860}
      draft={draft}
      submit={existing ? 'Save changes' : 'Save draft'}
      onClose={onClose}
    >
      <div className="mt-form">
        {wasAgreed && <Alert color="warning">A changed purchase has to be approved again.</Alert>}
        <div className="mt-row">
          <Select
            label="What is it for"
            allowDeselect={false}
            data={PROCUREMENT_KINDS.options}
            {...draft.field('kind')}
          />
          <Select
            label="Supplier or contractor"
            allowDeselect={false}
            searchable
            data={[
              { value: BY_NAME, label: 'Type a name instead' },
              ...toOptions(
                withKept(suppliers, existing && [{ _id: existing.supplierId, name: existing.supplierName }]),
              ),
            ]}
            {...draft.field('supplierId')}
          />
          {supplierId === BY_NAME && <TextInput label="Supplier name" {...draft.field('supplierName')} />}
        </div>
        <LineItemsEditor
          label="Items"
          currency={currency}
          items={knownParts(parts.data)}
          lines={lines}
          onChange={next => draft.change({ lines: next })}
          error={draft.field('lines').error as string | undefined}
        />
        <div className="mt-row">
          <DateInput label="Needed by" max="" {...draft.field('neededBy')} />
          <Textarea
            label="Why"
            autosize
            minRows={1}
            placeholder="For example, cold room out of service"
            {...draft.field('reason')}
          />
        </div>
        <FileUploader
          label="Quotes"
          kind="quote"
          button="Attach a quote"
          amounts
          currency={currency}
          files={quotes}
          onChange={files => draft.change({ quotes: files })}
          error={draft.field('quotes').error as string | undefined}
        />
        <Alert color={isOverLimit(total, settings) ? 'warning' : 'info'}>
          {unpriced
            ? `${unpriced.name} needs its price before this can be sent.`
            : isSupervisor
              ? approvalNote({ total, attached: quotes.length }, settings, money)
              : `Total ${money(total)}. The Maintenance Supervisor sends it for approval.`}
        </Alert>
      </div>
    </FormDialog>
  );
}
