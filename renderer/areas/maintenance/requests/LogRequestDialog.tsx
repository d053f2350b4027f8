/*
 * Lets staff enter a request that reached them by phone, email, on paper or in some other way. The
 * draft holds all fields; check turns missing answers into messages at the fields, and save
 * reshapes the values for the service. The saved request then goes to onSaved, so the caller
 * decides what opens next. Scans are uploaded while the form is open, and only the finished ones
 * can be sent along.
 */
import { Autocomplete, Input, Textarea, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, stillUploading } from '../shared/attached';
import { FileUploader } from '../shared/FileUploader';
import { PriorityAndTrade } from '../shared/PriorityAndTrade';
import { fromDateTimeLocal, placeNames, toDateTimeLocal } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { REQUEST_SOURCE_LABELS } from '../vocabulary';

interface LogRequestDialogProps {
  onClose: () => void;
  /**
   * Gets the request as the service returned it, not the values of the form.
   */
  onSaved: (request: MaintenanceRequest) => void;
}

/**
 * Requests made in Velto itself arrive by their own way, so that source cannot be chosen here.
 */
const SOURCES = REQUEST_SOURCE_LABELS.options.filter(({ value }) => value !== 'velto');

/** A request that came another way than through Velto. */
export function LogRequestDialog({ onClose, onSaved }: LogRequestDialogProps) {
  // The number under the title is for show: it is not among the values that are sent, and it stays
  // blank when there is none for WR.
  const { places, numbers } = useWorkshop();
  // These first values also decide what a quick entry sends: a phone call, routine, without a
  // trade. The scans need the cast, as an empty list alone would not tell their type.
  const draft = useDraft({
    first: {
      source: 'phone',
      requestedByName: '',
      contact: '',
      receivedAt: toDateTimeLocal(),
      departmentName: '',
      location: '',
      description: '',
      priority: 'routine',
      trade: '',
      scans: [] as Attached[],
    },
    // Spaces alone count as empty. Department and location are checked together, because either
    // one says where it is; the message stands at the location. The text from stillUploading
    // serves as both the condition and the message.
    check: ({ requestedByName, departmentName, location, description, scans }) => ({
      ...(!requestedByName.trim() && { requestedByName: 'Who asked?' }),
      ...(!description.trim() && { description: 'What is wrong?' }),
      ...(!departmentName.trim() && !location.trim() && { location: 'Where is it?' }),
      ...(stillUploading(scans) && { scans: stillUploading(scans) }),
    }),
    // The fields named here are changed before sending, the rest go as typed. With "Ward 7A" as
    // department and no location, the location sent is "Ward 7A" too, so a request is never
    // without a place. An empty trade becomes null.
    save: ({ scans, location, trade, receivedAt, ...request }) =>
      maintenanceService.logRequest({
        ...request,
        location: location.trim() || request.departmentName,
        trade: trade || null,
        receivedAt: fromDateTimeLocal(receivedAt),
        attachments: attachedBody(scans),
      }),
    done: false,
    onDone: onSaved,
  });
  // Both decide whether the uploader is shown. It stays while there are scans even if the source
  // is no longer the paper form, since they would still be sent and must remain removable.
  const { source, scans } = draft.values;
  return (
    <FormDialog
      title="Log a request"
      sub={`Gets the next number, ${numbers.WR ?? ''}.`}
      size={760}
      draft={draft}
      submit="Log request"
      onClose={onClose}
    >
      <div className="mt-form">
        <Input.Wrapper label="How it came in" labelElement="div">
          <ChoiceChips
            label="How it came in"
            size="sm"
            options={SOURCES}
            value={source}
            onChange={next => draft.change({ source: next })}
          />
        </Input.Wrapper>
        <div className="mt-row">
          <TextInput label="Who asked" withAsterisk {...draft.field('requestedByName')} />
          <TextInput label="Phone or extension" {...draft.field('contact')} />
          <DateTimeInput label="Received" {...draft.field('receivedAt')} />
        </div>
        <div className="mt-row">
          <Autocomplete
            label="Department or ward"
            data={placeNames(places)}
            {...draft.field('departmentName')}
          />
          <TextInput
            label="Exact location"
            placeholder="For example, Ward 7A, bathroom 2"
            {...draft.field('location')}
          />
        </div>
        <Textarea label="What is wrong" withAsterisk autosize minRows={3} {...draft.field('description')} />
        <div className="mt-row">
          <PriorityAndTrade draft={draft} />
        </div>
        {(source === 'form' || scans.length > 0) && (
          <FileUploader
            label="Scan of the paper form"
            kind="form"
            button="Attach the scan"
            files={scans}
            onChange={files => draft.change({ scans: files })}
            error={draft.field('scans').error as string | undefined}
          />
        )}
      </div>
    </FormDialog>
  );
}
