/*
 * Gathers the radiographs attached to chart entries by tooth and opens them on a click. The
 * reference in xrayStudyId decides the way: a stored image is resolved to an address, shown as a
 * thumbnail and enlarged in a dialog, while other references go to the PACS viewer. Thumbnails
 * load their own addresses and hand them up, and one shared action does the opening, so its errors
 * appear in a single place above the groups.
 */
import { Text, UnstyledButton } from '@mantine/core';
import { IconArchive } from '@tabler/icons-react';
import { useState } from 'react';
import { pacsService } from '#areas/laboratory/services/pacsService';
import { storageService } from '#core/files/storageService';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import { type PatientLike, patientName, patientNumber } from '#ui/people/patientFacts';
import type { DentalChartEntry } from './dentalRecords';
import { captionOf, gatherRadiographs, isStoredImageRef, takenAt } from './radiographRules';
import { entryLabel } from './teeth';

const NOT_LOADED = 'This radiograph image could not be loaded.';

interface RadiographGalleryProps {
  entries: readonly DentalChartEntry[];
  /** Named above the enlarged picture, which covers everything else. */
  patient: PatientLike;
}

/**
 * The address is kept beside the entry so that the dialog can draw the picture without looking it
 * up again.
 */
interface Opened {
  entry: DentalChartEntry;
  address: string;
}

export function RadiographGallery({ entries, patient }: RadiographGalleryProps) {
  const [opened, setOpened] = useState<Opened>();
  const groups = gatherRadiographs(entries);
  const open = useAction(
    async (entry: DentalChartEntry, known?: string) => {
      // Awaited so that the action counts as running until the viewer call has settled, which is
      // what keeps the notice below on the screen. No dialog is opened on this way.
      if (!isStoredImageRef(entry.xrayStudyId)) return void (await pacsService.openViewer(entry.xrayStudyId));
      // The thumbnail's address is used if it has one; otherwise the lookup is tried afresh, so a
      // click also serves as another attempt. A rejected lookup and an answer without an address
      // both end in the same NOT_LOADED message.
      const address =
        known ?? (await storageService.resolveImageUrl(entry.xrayStudyId).catch(() => undefined));
      if (!address) throw new Error(NOT_LOADED);
      setOpened({ entry, address });
    },
    { done: false, failed: 'The radiograph could not be opened in the PACS viewer.' },
  );
  // Stands after the hooks, because React needs the same hooks to run in each render.
  if (groups.length === 0) return null;
  // running holds the arguments of the call under way, so its first element is the entry. Stored
  // images are left out, as they open in the dialog.
  const isOpeningStudy = open.running && !isStoredImageRef(open.running[0].xrayStudyId);
  return (
    <PageCard title="Radiographs" count={groups.flatMap(group => group.entries).length}>
      <ActionError of={open} />
      {isOpeningStudy && <Text size="sm">Opening the PACS viewer…</Text>}
      <Text size="xs" c="dimmed" mb="xs">
        Bitewing / periapical / OPG images attached to chart entries. Click a thumbnail to enlarge, or open a
        linked PACS study in the viewer.
      </Text>
      {groups.map(({ tooth, entries: own }) => (
        <section key={tooth} className="dn-films" aria-label={`Tooth ${tooth}`}>
          <h4>Tooth {tooth}</h4>
          <div>
            {own.map(entry => (
              <RadiographThumb key={entry._id} entry={entry} onOpen={(...what) => void open.run(...what)} />
            ))}
          </div>
        </section>
      ))}
      {opened && (
        <Dialog
          title={`${patientName(patient)} · ${patientNumber(patient)}`}
          sub={`Tooth ${opened.entry.toothNumber} · ${entryLabel(opened.entry)} · ${formatDay(takenAt(opened.entry))}`}
          size="92vw"
          className="dn-film-viewer"
          onClose={() => setOpened(undefined)}
        >
          <img src={opened.address} alt={`Radiograph for tooth ${opened.entry.toothNumber}`} />
        </Dialog>
      )}
    </PageCard>
  );
}

interface RadiographThumbProps {
  entry: DentalChartEntry;
  /**
   * The address is left out when the thumbnail has no picture to show, be it a PACS study, a
   * lookup still running or a broken image.
   */
  onOpen: (entry: DentalChartEntry, address?: string) => void;
}

function RadiographThumb({ entry, onOpen }: RadiographThumbProps) {
  const { xrayStudyId } = entry;
  const isPicture = isStoredImageRef(xrayStudyId);
  // Only stored images are looked up here, and a change of the reference is a new choice. A lookup
  // that finds no address yields an empty text, which the test for shown treats as no picture.
  const address = useLoaded({
    choice: [xrayStudyId],
    load: async () => (await storageService.resolveImageUrl(xrayStudyId)) ?? '',
    when: isPicture,
  });
  // Remembers the address that failed and not a mere flag, so a different address for the same
  // entry is drawn again without any reset.
  const [broken, setBroken] = useState('');
  const shown = address.data && address.data !== broken ? address.data : undefined;
  const caption = captionOf(entry);
  return (
    <figure>
      <UnstyledButton aria-label={`Open radiograph for ${caption}`} onClick={() => onOpen(entry, shown)}>
        {!isPicture ? (
          <span>
            <IconArchive size={18} aria-hidden /> PACS study
          </span>
        ) : shown ? (
          <img src={shown} alt={caption} onError={() => setBroken(shown)} />
        ) : (
          <span>{address.loading ? 'Loading…' : 'Image unavailable'}</span>
        )}
      </UnstyledButton>
      <figcaption title={caption}>
        #{entry.toothNumber} {entryLabel(entry)} <small>{formatDay(takenAt(entry))}</small>
      </figcaption>
    </figure>
  );
}
