/*
 * Edits one mark without a draft of its own: each input reports just the field it changed, and the
 * parent passes the updated mark back in. The photo section works the same way, handing over a new
 * list of photo ids. Done therefore has nothing to save, it only tells the parent.
 */
import { Button, Group, Select, SimpleGrid, Textarea } from '@mantine/core';
import { NumberField } from '#ui/inputs/NumberField';
import type { BodyMark } from '../services/bodyMap';
import { type markTypesForKind, regionLabel } from '../services/bodyRegions';
import { MarkPhotos } from './MarkPhotos';
import type { MarkPhotoUploads } from './useMarkPhotos';
import type { PatientPhotos } from './usePatientPhotos';

interface MarkFormProps {
  mark: BodyMark;
  number: number;
  /**
   * Follows the return type of the function that lists the types, so the two can't drift apart.
   */
  types: ReturnType<typeof markTypesForKind>;
  notesPlaceholder: string;
  photos: PatientPhotos;
  uploads: MarkPhotoUploads;
  /**
   * Receives only the changed fields, which the owner has to merge into the mark.
   */
  onChange: (part: Partial<BodyMark>) => void;
  onRemove: () => void;
  onDone: () => void;
}

/** The details of the chosen mark; every change counts at once. */
export function MarkForm(props: MarkFormProps) {
  const { mark, number, types, notesPlaceholder, photos, uploads, onChange, onRemove, onDone } = props;
  // A mark may carry a type that is not on offer for this kind of map. It is then added as an
  // extra option under its raw value, since the select could not show it otherwise and would look
  // empty.
  const known = types.some(type => type.value === mark.type);
  // Emptying a size field reports null, while a typed 0 stays 0. The select ignores an empty
  // choice, so a mark can't lose its type here.
  return (
    <section className="bm-mark" aria-label={`Mark ${number}`}>
      <header>
        <b>{number}</b> {regionLabel(mark.regionId)}
      </header>
      <Select
        label="Type"
        aria-label="Mark type"
        data={[...types, ...(known ? [] : [{ value: mark.type, label: mark.type }])].map(
          ({ value, label }) => ({ value, label }),
        )}
        value={mark.type}
        onChange={type => type && onChange({ type })}
        allowDeselect={false}
      />
      <SimpleGrid cols={2} spacing="sm">
        {(['lengthCm', 'widthCm'] as const).map(field => (
          <NumberField
            key={field}
            label={field === 'lengthCm' ? 'Length (cm)' : 'Width (cm)'}
            min={0}
            max={200}
            decimals={1}
            value={mark[field] ?? ''}
            onChange={value => onChange({ [field]: value === '' ? null : value })}
          />
        ))}
      </SimpleGrid>
      <Textarea
        label="Notes"
        placeholder={notesPlaceholder}
        rows={2}
        maxLength={1000}
        value={mark.notes ?? ''}
        onChange={event => onChange({ notes: event.target.value })}
      />
      <MarkPhotos
        mark={mark}
        photos={photos}
        uploads={uploads}
        onChange={photoIds => onChange({ photoIds })}
      />
      <Group justify="space-between">
        <Button variant="subtle" color="red" size="compact-sm" onClick={onRemove}>
          Remove mark
        </Button>
        <Button variant="default" size="compact-sm" onClick={onDone}>
          Done
        </Button>
      </Group>
    </section>
  );
}
