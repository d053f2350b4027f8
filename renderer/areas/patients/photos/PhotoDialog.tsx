/*
 * Corrects the caption and body region of one stored photo. The draft starts from the photo's
 * present values, both inputs are bound to it by name, and saving sends the two together. After a
 * successful save the caller hears of it first, and then the dialog closes.
 */
import { Select, TextInput } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { BODY_REGIONS } from '../services/bodyRegions';
import { type ClinicalPhoto, clinicalPhotosService } from '../services/clinicalPhotosService';

/**
 * The id is what gets stored with a photo; the label is only what the list shows.
 */
export const PHOTO_REGIONS = BODY_REGIONS.map(({ id, label }) => ({ value: id, label }));

interface PhotoDialogProps {
  patientId: string;
  patientName?: string;
  photo: ClinicalPhoto;
  onClose: () => void;
  onSaved: () => void;
}

/** Corrects what is said of a photo: a wound on the wrong arm misleads whoever dresses it next. */
export function PhotoDialog({ patientId, patientName, photo, onClose, onSaved }: PhotoDialogProps) {
  const draft = useDraft({
    first: { caption: asText(photo.caption), bodyRegion: asText(photo.bodyRegion) },
    // Only the caption is trimmed: ' Burn ' is sent as 'Burn', and a caption of blanks as an empty
    // string.
    save: ({ caption, bodyRegion }) =>
      clinicalPhotosService.update(patientId, photo.id, { caption: caption.trim(), bodyRegion }),
    done: 'Photo corrected',
    failed: 'The photo could not be corrected.',
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  return (
    <FormDialog title="Correct photo" sub={patientName} draft={draft} submit="Save" onClose={onClose}>
      <TextInput label="Caption" mb="sm" data-autofocus {...draft.field('caption')} />
      <Select
        label="Body region"
        placeholder="None"
        searchable
        clearable
        data={PHOTO_REGIONS}
        {...draft.field('bodyRegion')}
      />
    </FormDialog>
  );
}
