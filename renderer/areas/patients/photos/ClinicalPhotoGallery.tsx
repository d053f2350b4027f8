/*
 * Shows a patient's clinical photos as cards and lets the user upload, open, download, correct and
 * remove them. The list and the picture addresses come from usePatientPhotos, and corrections and
 * removals reload it afterwards. Files waiting for upload live in a store outside the components,
 * kept by patient, while open dialogs and download messages are state of the gallery. Single and
 * joint downloads share one saving marker, which disables the other download buttons while one
 * runs.
 */
import {
  ActionIcon,
  Alert,
  Button,
  CloseButton,
  FileButton,
  Group,
  Loader,
  Select,
  TextInput,
} from '@mantine/core';
import { IconDownload, IconFolderDown, IconPencil, IconPhotoPlus, IconTrash } from '@tabler/icons-react';
import { useCallback, useState, useSyncExternalStore } from 'react';
import { counted } from '#core/display/counts';
import { paddedDateTime } from '#core/display/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import { PageCard } from '#ui/page/PageCard';
import { usePatientPhotos } from '../body-maps/usePatientPhotos';
import { regionLabel } from '../services/bodyRegions';
import {
  type ClinicalPhoto,
  clinicalPhotosService,
  type PhotoFields,
} from '../services/clinicalPhotosService';
import { PHOTO_REGIONS, PhotoDialog } from './PhotoDialog';
import { changePhotoBatch, photoBatch, uploadPhotoBatch, watchPhotoBatches } from './photoBatches';
import { canSaveToFolder, downloadPhoto, savePhotosToTarget } from './photoFiles';
import { WaitingPhotos } from './WaitingPhotos';
import './photos.css';

export interface ClinicalPhotoGalleryProps {
  patientId: string;
  /**
   * Passed on to the downloads and the correction dialog; the gallery itself does not display it.
   */
  patientName?: string;
  /**
   * Takes away uploading, correcting and removing. Opening and downloading remain.
   */
  readOnly?: boolean;
  /** The visit or stay during which pictures are taken now. */
  encounter?: Pick<PhotoFields, 'encounterType' | 'encounterId'>;
}

/** Pictures of wounds, burns, rashes and operation sites. */
export const ClinicalPhotoGallery = (props: ClinicalPhotoGalleryProps) => (
  <Gallery key={props.patientId} {...props} />
);

/**
 * Keyed by the patient above, so another patient starts with fresh state: no open dialog, message
 * or error carries over from the last one.
 */
function Gallery({ patientId, patientName, readOnly = false, encounter }: ClinicalPhotoGalleryProps) {
  const photos = usePatientPhotos(patientId);
  // This and the next two hold the picked photo itself, not its id. A dialog therefore keeps
  // showing the photo as it was when picked, even if the list reloads meanwhile.
  const [open, setOpen] = useState<ClinicalPhoto>();
  const [removing, setRemoving] = useState<ClinicalPhoto>();
  const [corrected, setCorrected] = useState<ClinicalPhoto>();
  // Empty when nothing is being saved, otherwise a photo's id or "all".
  const [saving, setSaving] = useState('');
  const [message, setMessage] = useState('');
  const [error, setError] = useState('');

  // Runs a download and turns its outcome into a message or an error. The run function returns the
  // text to show, and an empty text shows nothing. What is thrown is replaced by the fixed
  // sentence in failed.
  const save = async (what: string, run: (onStart: () => void) => Promise<string>, failed: string) => {
    setMessage('');
    setError('');
    try {
      // The marker is set only when run calls back, not at the click, so the buttons do not turn
      // busy before the download reports its start.
      setMessage(await run(() => setSaving(what)));
    } catch {
      setError(failed);
    } finally {
      // Runs after success and failure alike; otherwise the download buttons would stay disabled.
      setSaving('');
    }
  };
  // The photo's id serves as the marker, so that its own card shows the spinner.
  const saveOne = (photo: ClinicalPhoto) =>
    save(photo.id, onStart => downloadPhoto(photo, { patientName, onStart }), 'Failed to download photo.');
  const saveAll = () =>
    save(
      'all',
      async onStart => {
        const options = { patientName, onStart };
        const saved = await savePhotosToTarget('folder', 'Clinical photos', photos.photos, options);
        // No result means that nothing was saved and nothing failed, so no message appears.
        if (!saved) return '';
        // With 5 photos, of which saved is 4 and failed lists one, the message counts 4 photos and
        // adds "1 could not be saved." Without a number from the call, the length of the whole
        // list is used.
        const missing = saved.failed?.length ?? 0;
        const rest = missing > 0 ? ` ${missing} could not be saved.` : '';
        return `${counted(saved.saved ?? photos.photos.length, 'photo')} saved to ${saved.path ?? 'the folder'}.${rest}`;
      },
      'Failed to download the photos.',
    );

  // The count stays away until the list has loaded, so that no false zero is shown. "Save all"
  // appears only where a folder can be written to and there is more than one photo; a single one
  // has its own button.
  return (
    <PageCard
      title="Clinical photos"
      count={photos.loaded ? photos.photos.length : undefined}
      tools={
        canSaveToFolder() &&
        photos.photos.length > 1 && (
          <Button
            size="xs"
            variant="default"
            leftSection={<IconFolderDown size={14} />}
            disabled={saving !== ''}
            loading={saving === 'all'}
            onClick={saveAll}
          >
            Save all
          </Button>
        )
      }
    >
      {!readOnly && <PhotoUpload patientId={patientId} fields={encounter} />}
      {message && (
        <Alert role="status" color="good" p="xs" mb="sm">
          {message}
        </Alert>
      )}
      {error && (
        <Alert role="alert" color="red" p="xs" mb="sm">
          {error}
        </Alert>
      )}
      <Loaded
        from={photos.state}
        failed="The photos could not be loaded."
        isEmpty={() => photos.photos.length === 0}
        empty="No clinical photos yet"
      >
        {() => (
          <ul className="cp-cards">
            {photos.photos.map(photo => (
              <PhotoCard
                key={photo.id}
                photo={photo}
                address={photos.urlFor(photo)}
                saving={saving}
                onOpen={() => setOpen(photo)}
                onSave={() => saveOne(photo)}
                onCorrect={readOnly ? undefined : () => setCorrected(photo)}
                onRemove={readOnly ? undefined : () => setRemoving(photo)}
              />
            ))}
          </ul>
        )}
      </Loaded>
      {open && (
        <DocumentViewerModal
          attachment={{ key: open.key ?? open.url, fileName: open.caption || 'Clinical photo' }}
          onClose={() => setOpen(undefined)}
        />
      )}
      {corrected && (
        <PhotoDialog
          patientId={patientId}
          patientName={patientName}
          photo={corrected}
          onClose={() => setCorrected(undefined)}
          onSaved={photos.reload}
        />
      )}
      {removing && (
        <ReasonDialog
          title="Remove photo?"
          sub={removing.caption}
          message="The photo will be hidden from the patient’s record. It is kept for audit together with your reason."
          placeholder="e.g. Wrong patient"
          confirmLabel="Remove"
          danger
          onConfirm={async reason => {
            // The order matters: the list is read again only after the server has accepted the
            // removal. If the removal fails, the reload is skipped and the error goes on to the
            // dialog.
            await clinicalPhotosService.remove(patientId, removing.id, reason);
            await photos.reload();
          }}
          onClose={() => setRemoving(undefined)}
        />
      )}
    </PageCard>
  );
}

/**
 * Tells chosen files apart by name, time of change and size, without reading their content. Two
 * files of the same name from different folders both stay, unless time and size match too. It also
 * serves as the React key of the file tags.
 */
const nameOf = ({ name, lastModified, size }: File) => `${name} ${lastModified} ${size}`;

/** What is chosen stays chosen until the server has it, also while another section is open. */
function PhotoUpload({ patientId, fields }: { patientId: string; fields?: PhotoFields }) {
  // The batch is read from a store outside React, which is why it outlives this component. React
  // compares snapshots by identity, so photoBatch has to return the same object until the batch
  // changes.
  const batch = useSyncExternalStore(
    watchPhotoBatches,
    useCallback(() => photoBatch(patientId), [patientId]),
  );
  const { files, busy, error } = batch;
  // Hands over just the fields that change, for this patient's batch.
  const change = (changes: Partial<typeof batch>) => changePhotoBatch(patientId, changes);
  return (
    <div className="cp-upload">
      <FileButton
        multiple
        accept="image/*"
        disabled={busy}
        onChange={chosen => {
          // A new choice adds to the earlier one instead of replacing it. Choosing a.jpg and
          // b.jpg, then b.jpg and c.jpg, gives three files: the repeated key keeps its place in
          // the Map and takes the newer File. Changing the files also clears the last error.
          const all = new Map([...files, ...chosen].map(file => [nameOf(file), file]));
          change({ files: [...all.values()], error: '' });
        }}
      >
        {props => (
          <Button {...props} variant="default" leftSection={<IconPhotoPlus size={16} />} disabled={busy}>
            Choose photos
          </Button>
        )}
      </FileButton>
      {files.length > 0 && (
        <>
          <TextInput
            aria-label="Caption"
            placeholder="Caption"
            value={batch.caption}
            disabled={busy}
            onChange={event => change({ caption: event.currentTarget.value })}
          />
          <Select
            aria-label="Body region"
            placeholder="Body region"
            searchable
            clearable
            data={PHOTO_REGIONS}
            value={batch.bodyRegion || null}
            disabled={busy}
            onChange={bodyRegion => change({ bodyRegion: bodyRegion ?? '' })}
          />
          <Button loading={busy} onClick={() => uploadPhotoBatch(patientId, fields)}>
            Upload {files.length === 1 ? 'photo' : `${files.length} photos`}
          </Button>
          <Group gap={6} className="cp-files">
            {files.map(file => (
              <Tag key={nameOf(file)}>
                {file.name}
                <CloseButton
                  size={16}
                  disabled={busy}
                  aria-label={`Do not upload ${file.name}`}
                  onClick={() => change({ files: files.filter(each => each !== file), error: '' })}
                />
              </Tag>
            ))}
          </Group>
        </>
      )}
      {error && (
        <Alert role="alert" color="red" p="xs">
          {error}
        </Alert>
      )}
      <WaitingPhotos patientId={patientId} />
    </div>
  );
}

/**
 * The card holds no state; the gallery decides what is open, being saved or allowed.
 */
interface PhotoCardProps {
  photo: ClinicalPhoto;
  /**
   * Null while there is no address to show yet; a loader then stands in the picture's place.
   */
  address: string | null;
  /** The photo that is being saved, or "all". */
  saving: string;
  onOpen: () => void;
  onSave: () => void;
  /** Each left out where nothing may be changed. */
  onCorrect?: () => void;
  /**
   * Opens the dialog that asks for a reason; the card itself removes nothing.
   */
  onRemove?: () => void;
}

/**
 * While anything is being saved, the download button is disabled on each card, but only the card
 * whose id matches spins. During "all" the spinner is on the button in the card's header instead.
 * Correcting and removing stay possible meanwhile.
 */
function PhotoCard({ photo, address, saving, onOpen, onSave, onCorrect, onRemove }: PhotoCardProps) {
  const { caption, bodyRegion, uploadedByName, uploadedByRole } = photo;
  // Keeps the picture's alt text and the button labels meaningful for a photo without a caption.
  // The visible caption below is left out in that case.
  const name = caption || 'Clinical photo';
  return (
    <li className="cp-card">
      <button type="button" className="cp-picture" onClick={onOpen} aria-label={`Open ${name}`}>
        {address ? <img src={address} alt={name} loading="lazy" /> : <Loader size="sm" />}
      </button>
      <div>
        {bodyRegion && <Tag color="info">{regionLabel(bodyRegion)}</Tag>}
        {caption && <b>{caption}</b>}
        <small>{paddedDateTime(photo.uploadedAt)}</small>
        {uploadedByName && (
          <small>
            {uploadedByName}
            {uploadedByRole && ` (${uploadedByRole})`}
          </small>
        )}
      </div>
      <div className="cp-tools">
        <ActionIcon
          variant="default"
          title="Download photo"
          aria-label={`Download photo: ${name}`}
          disabled={saving !== ''}
          loading={saving === photo.id}
          onClick={onSave}
        >
          <IconDownload size={16} />
        </ActionIcon>
        {onCorrect && (
          <ActionIcon
            variant="default"
            title="Correct caption and region"
            aria-label={`Correct caption and region: ${name}`}
            onClick={onCorrect}
          >
            <IconPencil size={16} />
          </ActionIcon>
        )}
        {onRemove && (
          <ActionIcon
            variant="default"
            title="Remove photo"
            aria-label={`Remove photo: ${name}`}
            onClick={onRemove}
          >
            <IconTrash size={16} />
          </ActionIcon>
        )}
      </div>
    </li>
  );
}
