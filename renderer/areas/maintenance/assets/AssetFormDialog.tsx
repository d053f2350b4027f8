/*
 * Adds an asset or changes an existing one; the presence of the asset prop decides which. The
 * record is first turned into form values in which an unset field is an empty string, and on
 * saving those empty strings become null again. Newly attached files are joined to the documents
 * the asset has at the moment of saving. The draft carries the values, checks and messages, while
 * the workshop supplies places, trades and the next asset code.
 */
import { Autocomplete, Select, Textarea, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import type { MaintenanceAsset } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { type Attached, attachedBody, stillUploading } from '../shared/attached';
import { namesWith } from '../shared/choices';
import { FileUploader } from '../shared/FileUploader';
import { placeNames } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { ASSET_CONDITIONS } from '../vocabulary';

/**
 * Without an asset the dialog creates a new one. The reload is that of the list or drawer which
 * opened the dialog.
 */
interface AssetFormDialogProps {
  asset?: MaintenanceAsset;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * Inputs need a defined value, so what is missing becomes ''. The condition uses || where the
 * others use ??, so that an empty condition also becomes 'ok'. The files start empty even for an
 * asset with documents, as they hold only what is attached in this dialog.
 */
const assetForm = (asset: MaintenanceAsset | undefined) => ({
  name: asset?.name ?? '',
  location: asset?.location ?? '',
  trade: asset?.trade ?? '',
  make: asset?.make ?? '',
  model: asset?.model ?? '',
  serial: asset?.serial ?? '',
  installedYear: (asset?.installedYear ?? '') as number | '',
  warranty: asset?.warranty ?? '',
  condition: asset?.condition || 'ok',
  notes: asset?.notes ?? '',
  files: [] as Attached[],
});
type AssetForm = ReturnType<typeof assetForm>;

/** What it is, where it stands, and what is known of it. */
export function AssetFormDialog({ asset, reload, onClose }: AssetFormDialogProps) {
  const { numbers, places, settings } = useWorkshop();
  const draft = useDraft({
    first: assetForm(asset),
    ...(asset && {
      meanwhile: {
        // Goes through assetForm again, so that the fresh record has the same shape as the values
        // in the form and the two can be compared field by field.
        read: async () => assetForm(await maintenanceService.getAsset(asset._id)),
        parts: [
          {
            label: 'Condition',
            fields: ['condition'] as const,
            text: (form: AssetForm) => ASSET_CONDITIONS.label(form.condition),
          },
        ],
      },
    }),
    // Spreading false adds nothing, so only failing fields get a message. Files still uploading
    // count as an error too.
    check: ({ name, location, files }) => ({
      ...(!name.trim() && { name: 'What is it?' }),
      ...(!location.trim() && { location: 'Where is it?' }),
      ...(stillUploading(files) && { files: stillUploading(files) }),
    }),
    // What is left in texts is trade, make, model, serial, warranty and notes. A field newly added
    // to assetForm also lands there, and would be sent as null when it is falsy, including 0 or
    // false.
    save: async ({ name, location, condition, installedYear, files, ...texts }) => {
      // A colleague may have added others since this form was opened.
      const known = asset && files.length > 0 ? (await maintenanceService.getAsset(asset._id)).documents : [];
      // A cleared year or text is sent as null, not left out. The documents are the opposite:
      // without new files the key is missing altogether. With two known documents and one new
      // file, the list sent has three, the known ones first.
      const body = {
        name,
        location,
        condition,
        installedYear: installedYear === '' ? null : installedYear,
        ...Object.fromEntries(Object.entries(texts).map(([field, text]) => [field, text || null])),
        ...(files.length > 0 && { documents: [...known, ...attachedBody(files)] }),
      };
      return asset ? maintenanceService.updateAsset(asset._id, body) : maintenanceService.createAsset(body);
    },
    // A changed asset falls back on the code it had if the answer brings none.
    done: ({ code, name }) => (asset ? `${code || asset.code} saved.` : `${code} ${name} added.`),
    reload,
    onDone: onClose,
  });
  const { files } = draft.values;
  return (
    <FormDialog
      title={asset ? `Change ${asset.code}` : 'Add an asset'}
      sub={asset ? undefined : `Gets the next asset code, ${numbers.AS ?? ''}.`}
      size={760}
      draft={draft}
      submit={asset ? 'Save changes' : 'Add asset'}
      onClose={onClose}
    >
      <div className="mt-form">
        <div className="mt-row">
          <TextInput
            label="Name"
            withAsterisk
            placeholder="For example, Generator 2, 250 kVA"
            {...draft.field('name')}
          />
          <Autocomplete
            label="Location"
            withAsterisk
            data={placeNames(places)}
            {...draft.field('location')}
          />
        </div>
        <div className="mt-row">
          <Select
            label="Trade"
            placeholder="Not set"
            clearable
            data={namesWith(settings.trades, asset?.trade)}
            {...draft.field('trade')}
          />
          <TextInput label="Make" {...draft.field('make')} />
          <TextInput label="Model" {...draft.field('model')} />
          <TextInput label="Serial number" {...draft.field('serial')} />
        </div>
        <div className="mt-row">
          <NumberField
            label="Year installed"
            min={1900}
            max={2100}
            decimals={0}
            {...draft.field('installedYear')}
          />
          <TextInput
            label="Warranty"
            placeholder="For example, until March 2027"
            {...draft.field('warranty')}
          />
          <Select
            label="Condition"
            allowDeselect={false}
            data={ASSET_CONDITIONS.options}
            {...draft.field('condition')}
          />
        </div>
        <Textarea label="Notes" autosize minRows={2} {...draft.field('notes')} />
        <FileUploader
          label="Manuals and drawings"
          kind="manual"
          button="Attach a manual or drawing"
          files={files}
          onChange={next => draft.change({ files: next })}
          error={draft.field('files').error as string | undefined}
        />
      </div>
    </FormDialog>
  );
}
