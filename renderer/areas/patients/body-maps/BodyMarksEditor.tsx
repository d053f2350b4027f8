/*
 * Edits the numbered marks of an injury or surgical map, either from nothing or from an existing
 * version. Clicking the figure adds a mark and selects it, the form changes the selected one, and
 * figures, form and list all draw from the same array of marks. Photos upload on their own while
 * the user goes on working and attach themselves to their mark when done. Saving checks the draft,
 * turns it into a map and always creates a new record; the caller learns of it through onSaved.
 */
import { Select } from '@mantine/core';
import { useRef, useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { counted } from '#core/display/counts';
import { inOtherWords } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import type { BodyMap, BodyMark } from '../services/bodyMap';
import { bodyMapsService } from '../services/bodyMapsService';
import {
  type AgeBand,
  BODY_VIEWS,
  figureForAgeBand,
  markTypeLabel,
  markTypesForKind,
  regionLabel,
} from '../services/bodyRegions';
import { BodyFigure, type BodyPlace } from '../shared/body-maps/BodyFigure';
import { numbersOf } from '../shared/body-maps/mapTexts';
import { AgeBandChooser } from './AgeBandChooser';
import { type MapEncounter, mapSaveError, marksMap } from './bodyMapDraft';
import { EditorFrame } from './EditorFrame';
import { MarkForm } from './MarkForm';
import { formatBookingLabel, linkableBookings } from './theatreBookings';
import { useMarkPhotos } from './useMarkPhotos';
import { usePatientPhotos } from './usePatientPhotos';

export interface MapEditorProps {
  patientId: string;
  /** From the date of birth; null without one. */
  ageGroup: AgeBand | null;
  /** The map of which a new version is made. */
  baseMap?: BodyMap | null;
  encounter?: MapEncounter | null;
  /**
   * Called with a partial map, so a caller must not count on every field, the id included.
   */
  onSaved: (map: Partial<BodyMap>) => void;
  onCancel: () => void;
}

const PATIENTS_LEFT = 'The patient’s left is on your right in the front view.';
/**
 * Keyed by the two kinds this editor handles; another kind would need an entry here.
 */
const TEXTS = {
  injury: {
    hint: `Click on the body to add a mark. ${PATIENTS_LEFT}`,
    markNotes: 'e.g. Clean edges, glass, bleeding controlled',
    mapNotes: 'Mechanism of injury, overall findings',
  },
  surgical: {
    hint: `Click on the body to mark incisions, drains, stomas or the planned operation site. ${PATIENTS_LEFT}`,
    markNotes: 'e.g. 10 mm port, sutured; drain to bag',
    mapNotes: 'Procedure, closure, wound care plan',
  },
};

/** Numbered marks on both views of the body: injuries, or the sites of an operation. */
export function BodyMarksEditor(props: MapEditorProps & { kind?: 'injury' | 'surgical' }) {
  const { patientId, ageGroup, baseMap, encounter, onSaved, onCancel } = props;
  // Anything other than "surgical", a missing kind included, is treated as an injury map.
  const kind = props.kind === 'surgical' ? 'surgical' : 'injury';
  const zone = useRosterZone(kind === 'surgical');
  const texts = TEXTS[kind];
  const types = markTypesForKind(kind);
  // Starts from copies, so the base map's own mark objects are not the ones being edited. The ids
  // are kept, which lets existing marks be told from new ones with their temporary ids.
  const [marks, setMarks] = useState<BodyMark[]>(() => baseMap?.marks?.map(mark => ({ ...mark })) ?? []);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [notes, setNotes] = useState(baseMap?.notes ?? '');
  const [chosenBand, setChosenBand] = useState<AgeBand | null>(null);
  const [bookingId, setBookingId] = useState(baseMap?.theatreBookingId ?? '');
  // Counts upwards for as long as the editor is open and is not lowered when a mark is removed. A
  // reused id could attach the late upload of a removed mark to a new one.
  const lastNew = useRef(0);

  // The base map's age group comes before the patient's. The user is asked only when both are
  // missing, so a choice can never override a known band.
  const knownBand = baseMap?.ageGroup ?? ageGroup;
  const band = knownBand ?? chosenBand;
  const numbers = numbersOf(marks);
  const selected = marks.find(mark => mark.id === selectedId);

  // Works from the latest state, because an upload may finish long after the render that started
  // it. The part is computed from the current mark, so edits made meanwhile survive; an id that no
  // longer exists changes nothing.
  const change = (id: string, part: (mark: BodyMark) => Partial<BodyMark>) =>
    setMarks(all => all.map(mark => (mark.id === id ? { ...mark, ...part(mark) } : mark)));
  const photos = usePatientPhotos(patientId);
  // When a new version is made, photos are uploaded without an encounter, although the map itself
  // still receives it on saving.
  const uploads = useMarkPhotos({
    patientId,
    encounter: baseMap ? null : encounter,
    reload: photos.reload,
    // Adds to the photos the mark has by then. The Set keeps an id from being listed twice: adding
    // b to [a, b] leaves [a, b].
    onUploaded: (markId, photoId) =>
      change(markId, ({ photoIds = [] }) => ({ photoIds: [...new Set([...photoIds, photoId])] })),
  });
  // Asked for surgical maps only. The base map's booking id goes along, so the search can take the
  // existing link into account.
  const bookings = useLoaded({
    choice: [patientId],
    when: kind === 'surgical',
    load: signal => linkableBookings(patientId, baseMap?.theatreBookingId, signal),
  });

  // Checks run from the most basic to the most specific, and the first failure is the message
  // shown. Nothing is sent until all of them pass.
  const save = useAction(
    async () => {
      if (marks.length === 0) throw new Error('Click on the body to add at least one mark.');
      if (!band) throw new Error("Choose the patient's age group — there is no date of birth on record.");
      // Photos of marks that have since been removed do not count, or they would block saving with
      // no form left in which to deal with them.
      const waiting = uploads.waiting.filter(photo => numbers.has(photo.markId));
      if (waiting.length > 0)
        throw new Error('A photo has not been uploaded yet. Try it again, or leave it out.');
      const frame = { baseMap, encounter, ageGroup, chosenBand, notes };
      // Stays undefined until the photos are loaded. An empty set would say instead that none of
      // the marks' photos exist.
      const knownPhotoIds = photos.loaded ? new Set(photos.byId.keys()) : undefined;
      const map = marksMap(kind, marks, frame, { theatreBookingId: bookingId, knownPhotoIds });
      // A new version is created as well, not written over the old one; baseMap in the frame
      // carries the link to it.
      return bodyMapsService.create(patientId, map).catch(error => {
        throw inOtherWords(error, mapSaveError(error, 'Failed to save the body map.'));
      });
    },
    { onDone: onSaved },
  );

  // The new mark takes the first type offered for this kind and is selected at once, so its form
  // opens. An earlier save error is cleared, since it may have been the complaint that there are
  // no marks.
  const place = ({ view, regionId, x, y }: BodyPlace) => {
    lastNew.current += 1;
    const mark = { id: `tmp-${lastNew.current}`, view, regionId, x, y, type: types[0]!.value };
    setMarks(all => [...all, mark]);
    setSelectedId(mark.id);
    save.clearError();
  };
  // Changes the draft only. Numbers are worked out from the remaining marks on the next render.
  const remove = (id: string) => {
    setMarks(all => all.filter(mark => mark.id !== id));
    setSelectedId(null);
  };

  const offered = bookings.data ?? [];
  const linked = baseMap?.theatreBooking;
  // The booking already linked is appended when the search did not return it. Otherwise the select
  // would hold a value with no matching option and the existing link would not be visible.
  const listed =
    linked && !offered.some(each => idOf(each) === baseMap.theatreBookingId) ? [...offered, linked] : offered;
  // Label of the empty choice, which also tells whether there is anything to pick.
  const unlinked = bookings.loading
    ? 'Loading bookings…'
    : listed.length > 0
      ? 'Not linked'
      : 'Not linked — no theatre bookings for this patient';

  // The key on the mark form remounts it for each mark, so nothing typed for one can linger in the
  // form of the next. Deselecting is disabled in the booking select; a link is undone through its
  // empty option.
  return (
    <EditorFrame
      kind={kind}
      isUpdate={Boolean(baseMap)}
      hint={texts.hint}
      notes={notes}
      notesPlaceholder={texts.mapNotes}
      onNotes={setNotes}
      save={save}
      onCancel={onCancel}
      tools={
        <>
          {!knownBand && (
            <AgeBandChooser
              label="Age group (no date of birth on record)"
              value={chosenBand}
              onChange={setChosenBand}
            />
          )}
          {kind === 'surgical' && (
            <Select
              label="Theatre booking (links these sites to the operation and its operative note)"
              aria-label="Theatre booking"
              data={[
                { value: '', label: unlinked },
                ...listed.map(booking => ({
                  value: idOf(booking),
                  label: formatBookingLabel(booking, zone),
                })),
              ]}
              value={bookingId}
              onChange={value => setBookingId(value ?? '')}
              disabled={bookings.loading}
              allowDeselect={false}
              maw={560}
              mb="md"
            />
          )}
        </>
      }
      figures={BODY_VIEWS.map(view => (
        <BodyFigure
          key={view}
          view={view}
          figure={figureForAgeBand(band)}
          marks={marks}
          markNumbers={numbers}
          selectedMarkId={selectedId}
          onPlace={place}
          onSelectMark={setSelectedId}
        />
      ))}
    >
      {selected ? (
        <MarkForm
          key={selected.id}
          mark={selected}
          number={numbers.get(selected.id)!}
          types={types}
          notesPlaceholder={texts.markNotes}
          photos={photos}
          uploads={uploads}
          onChange={part => change(selected.id, () => part)}
          onRemove={() => remove(selected.id)}
          onDone={() => setSelectedId(null)}
        />
      ) : (
        <p className="bm-hint">
          {marks.length > 0 ? 'Select a mark to edit it, or click the body to add another.' : 'No marks yet.'}
        </p>
      )}
      {marks.length > 0 && (
        <ol className="bm-marks">
          {marks.map(mark => {
            // Counts just the photos that are loaded, so ids without a photo at hand do not raise
            // the number.
            const count = mark.photoIds?.filter(id => photos.byId.has(id)).length ?? 0;
            return (
              <li key={mark.id}>
                <button
                  type="button"
                  aria-pressed={mark.id === selectedId}
                  onClick={() => setSelectedId(mark.id)}
                >
                  <b>{numbers.get(mark.id)}</b>
                  <span>
                    {markTypeLabel(mark.type)}
                    <small>
                      {regionLabel(mark.regionId)}
                      {count > 0 && ` · ${counted(count, 'photo')}`}
                    </small>
                  </span>
                </button>
              </li>
            );
          })}
        </ol>
      )}
    </EditorFrame>
  );
}
