/*
 * Lets a user browse a patient's body maps and start everything that can be done with them: a new
 * map, a new version, a comparison, a removal. One loaded list is the source for the history, the
 * detail and the counts; small pieces of state say which map is chosen and which task is under
 * way. An open editor or comparison takes the place of the whole panel, while removal asks for its
 * reason in a dialog on top. After a save or a removal the list is loaded again instead of being
 * patched locally.
 */
import { Button, Checkbox, Group, SegmentedControl } from '@mantine/core';
import { useEffect, useState } from 'react';
import { counted } from '#core/display/counts';
import { inOtherWords, isOfflineError, statusOf } from '#core/http/ApiError';
import type { DateValue } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import type { BodyMap, BodyMapKind } from '../services/bodyMap';
import { bodyMapsService } from '../services/bodyMapsService';
import { ageBandFromDob, ageBandOfMap, bodyMapKindLabel, figureForAgeBand } from '../services/bodyRegions';
import { bodyMapErrorMessage } from '../shared/body-maps/bodyMapChanges';
import { mapTime } from '../shared/body-maps/mapTexts';
import { marksOnFigure } from '../shared/body-maps/marksOnFigure';
import { canRecordBodyMaps } from '../shared/body-maps/recorders';
import { BodyMapCompare } from './BodyMapCompare';
import { BodyMapDetail } from './BodyMapDetail';
import { BodyMarksEditor } from './BodyMarksEditor';
import { BurnMapEditor } from './BurnMapEditor';
import type { MapEncounter } from './bodyMapDraft';
import { usePatientPhotos } from './usePatientPhotos';
import './body-maps.css';

/**
 * The keys also decide which visits are passed on to an editor, so a type added here becomes both
 * labelled and linkable.
 */
export const ENCOUNTER_KIND_LABELS: Record<string, string> = {
  emergency: 'ED visit',
  outpatient: 'OPD visit',
  inpatient: 'Inpatient',
};

export interface BodyMapsPanelProps {
  patientId?: string | null;
  /** The visit during which the maps are looked at. */
  currentEncounter?: MapEncounter | null;
  dateOfBirth?: DateValue;
  /** Whether maps may be made and changed; by the user's role when left out. */
  canRecord?: boolean;
  /** Opens the editor of a new map at once. */
  initialEditKind?: BodyMapKind | null;
  /** Told when an editor opens and closes: closing the screen would lose what stands in it. */
  onEditing?: (isEditing: boolean) => void;
}

const NEW_MAPS: [kind: BodyMapKind, label: string][] = [
  ['injury', '+ New injury map'],
  ['burn', '+ New burn map'],
  ['surgical', '+ New surgical sites map'],
];

/** A patient's body maps: the list, the chosen one in full, and what can be done with them. */
export function BodyMapsPanel(props: BodyMapsPanelProps) {
  // The key remounts everything when the patient changes. Without it an open draft or a chosen map
  // would carry over to the next patient.
  if (props.patientId) return <Maps key={props.patientId} {...props} patientId={props.patientId} />;
  return (
    <EmptyState type="patients" title="No Patient Linked" description="Body maps need a patient record." />
  );
}

/**
 * Does the panel's work once a patient is certain. All hooks stand above the early returns for
 * editor and comparison, and new ones must go there too, since React needs the same hooks on every
 * render.
 */
function Maps(props: BodyMapsPanelProps & { patientId: string }) {
  const { patientId, currentEncounter, dateOfBirth, initialEditKind, onEditing } = props;
  const canRecord = props.canRecord ?? canRecordBodyMaps();
  // Undefined means that no editor is open; a base means that a new version of that map is being
  // made. The initial kind counts on the first render only, and only for someone who may record.
  const [editing, setEditing] = useState<{ kind: BodyMapKind; base?: BodyMap } | undefined>(
    initialEditKind && canRecord ? { kind: initialEditKind } : undefined,
  );
  const [scope, setScope] = useState('all');
  const [withEarlier, setWithEarlier] = useState(false);
  // Empty until something is picked; the first listed map is shown then.
  const [chosenId, setChosenId] = useState('');
  const [comparing, setComparing] = useState<BodyMap>();
  const [removing, setRemoving] = useState<BodyMap>();

  const loaded = useLoaded({
    choice: [patientId],
    changes: ['bodyMaps'],
    load: signal => bodyMapsService.list(patientId, {}, signal),
  });
  const maps = loaded.data ?? [];
  // The flag is true as soon as one mark on any loaded map names a photo, earlier versions
  // included.
  const photos = usePatientPhotos(
    patientId,
    maps.some(map => map.marks?.some(mark => mark.photoIds?.length)),
  );
  const isEditing = editing !== undefined;
  // Also runs on mount, so the parent hears false at the start, or true if an editor opens at
  // once. A callback with a new identity on every render would be called again each time.
  useEffect(() => onEditing?.(isEditing), [onEditing, isEditing]);

  const bandOf = (map: BodyMap) => ageBandOfMap(map, dateOfBirth);
  const ageGroup = ageBandFromDob(dateOfBirth);
  /** The map to go on with: its marks on the figure that the patient has by now. */
  const continued = (map: BodyMap): BodyMap => {
    // The marks were placed on the figure for the age at that time, while the editor draws the one
    // for the map's own age group or, lacking that, the patient's present one. A copy is returned,
    // so the listed map keeps its marks where they were.
    const [before, now] = [bandOf(map), map.ageGroup ?? ageGroup].map(figureForAgeBand);
    return { ...map, marks: marksOnFigure(map.marks ?? [], before!, now!) };
  };

  // Replaces the whole panel. Scope, choice and the loaded list live in this component and are
  // still there after cancelling.
  if (editing) {
    const Editor = editing.kind === 'burn' ? BurnMapEditor : BodyMarksEditor;
    // An editor gets no encounter if its type has no label above. Object.hasOwn ignores inherited
    // names, so a type such as "toString" does not slip through.
    const isKnownVisit = Object.hasOwn(ENCOUNTER_KIND_LABELS, currentEncounter?.type ?? '');
    return (
      <Editor
        {...(editing.kind !== 'burn' && { kind: editing.kind })}
        patientId={patientId}
        ageGroup={ageGroup}
        baseMap={editing.base && continued(editing.base)}
        encounter={isKnownVisit ? currentEncounter : null}
        onCancel={() => setEditing(undefined)}
        onSaved={map => {
          // Closes the editor, picks the saved map and asks for the list anew. Until the new list
          // holds that id, the choice falls back to the first listed map.
          setEditing(undefined);
          setChosenId(map.id ?? '');
          loaded.reload();
        }}
      />
    );
  }
  if (comparing)
    return (
      <BodyMapCompare map={comparing} maps={maps} bandOf={bandOf} onClose={() => setComparing(undefined)} />
    );

  // Without the check for an id, a map lacking an encounter would match a missing current visit,
  // because undefined equals undefined.
  const isOfVisit = (map: BodyMap) =>
    Boolean(currentEncounter?.id) && map.encounterId === currentEncounter?.id;
  // A map is earlier only if isLatest is exactly false; one without the field stays in the list.
  const latest = maps.filter(map => map.isLatest !== false);
  // Two independent filters: versions first, then the visit. The counts on the scope control come
  // from the latest maps alone and do not grow when earlier versions are shown.
  const listed = (withEarlier ? maps : latest).filter(map => scope === 'all' || isOfVisit(map));
  // A chosen map that a filter hides gives way to the first listed one. The id is kept, so the
  // choice returns when the filter is lifted. Undefined when nothing is listed, which brings up
  // the empty state.
  const chosen = listed.find(map => map.id === chosenId) ?? listed[0];

  // Rejects with a readable message on failure; the choice and the list are then left as they
  // were.
  const remove = async (map: BodyMap, reason: string) => {
    try {
      await bodyMapsService.remove(patientId, map.id, reason);
    } catch (error) {
      // Must come before the general offline case. Here the request surely did not arrive, so
      // nothing was removed; in the next case it may have, and the user is told to look before
      // trying again.
      if (isOfflineError(error) && !error.mayHaveArrived)
        throw new Error('You are offline. Body maps can only be removed online.');
      if (isOfflineError(error))
        throw new Error('No answer came: check whether the body map is still there.');
      throw inOtherWords(error, bodyMapErrorMessage(error) || 'Failed to remove the body map.');
    }
    // Reached only after a successful removal. The removed id is dropped so that the first map of
    // the reloaded list is shown.
    setChosenId('');
    loaded.reload();
  };

  // The detail gets a callback only where the action makes sense: comparing needs another map of
  // the same kind, updating needs the right to record, a current version and a known kind,
  // removing just the right to record. The dialog promises the return of a previous version only
  // when a current map that supersedes another is removed.
  return (
    <section className="bm-panel" aria-label="Body maps">
      <Group gap="xs" className="bm-tools">
        {canRecord &&
          NEW_MAPS.map(([kind, label]) => (
            <Button key={kind} variant="default" size="xs" onClick={() => setEditing({ kind })}>
              {label}
            </Button>
          ))}
        <Group gap="md" ml="auto">
          {maps.some(map => map.isLatest === false) && (
            <Checkbox
              size="xs"
              label="Show earlier versions"
              checked={withEarlier}
              onChange={event => setWithEarlier(event.target.checked)}
            />
          )}
          {currentEncounter?.id && maps.length > 0 && (
            <SegmentedControl
              size="xs"
              aria-label="Whose maps"
              data={[
                { value: 'visit', label: `This visit (${latest.filter(isOfVisit).length})` },
                { value: 'all', label: `All (${latest.length})` },
              ]}
              value={scope}
              onChange={setScope}
            />
          )}
        </Group>
      </Group>
      <Loaded
        from={loaded}
        failed={statusOf(loaded.error) === 404 ? 'Patient not found.' : 'Failed to load body maps.'}
        skeleton={<p className="bm-hint">Loading body maps…</p>}
      >
        {() =>
          chosen ? (
            <div className="bm-list-and-map">
              <ul className="bm-history" aria-label="Maps">
                {listed.map(map => (
                  <li key={map.id}>
                    <button
                      type="button"
                      aria-current={map === chosen || undefined}
                      onClick={() => setChosenId(map.id)}
                    >
                      <b>{bodyMapKindLabel(map.kind) ?? 'Body map'}</b>
                      <span>{mapTime(map.recordedAt)}</span>
                      <small>{factsOf(map, isOfVisit(map))}</small>
                    </button>
                  </li>
                ))}
              </ul>
              <BodyMapDetail
                key={chosen.id}
                map={chosen}
                band={bandOf(chosen)}
                photos={photos}
                onCompare={
                  maps.some(map => map.kind === chosen.kind && map !== chosen)
                    ? () => setComparing(chosen)
                    : undefined
                }
                onUpdate={
                  canRecord && chosen.isLatest !== false && bodyMapKindLabel(chosen.kind)
                    ? () => setEditing({ kind: chosen.kind, base: chosen })
                    : undefined
                }
                onRemove={canRecord ? () => setRemoving(chosen) : undefined}
              />
            </div>
          ) : (
            <NoMaps isVisit={scope === 'visit'} />
          )
        }
      </Loaded>
      {removing && (
        <ReasonDialog
          title="Remove Body Map?"
          message={
            'The map will be hidden from the patient’s record. It is kept for audit together with your reason.' +
            (removing.isLatest !== false && removing.supersedesId
              ? ' The previous version becomes the current one again.'
              : '')
          }
          placeholder="Reason for removing (required) — e.g. Wrong patient"
          confirmLabel="Remove"
          danger
          onConfirm={reason => remove(removing, reason)}
          onClose={() => setRemoving(undefined)}
        />
      )}
    </section>
  );
}

/**
 * With the visit filter on, maps may still exist under the other choice, so the text points there
 * instead of claiming there are none.
 */
const NoMaps = ({ isVisit }: { isVisit: boolean }) =>
  isVisit ? (
    <EmptyState title="No Body Maps From This Visit" description="Maps from earlier visits are under All." />
  ) : (
    <EmptyState
      title="No Body Maps"
      description="Mark injuries, burns or surgical sites on a body diagram. Maps stay on the patient’s record across visits."
    />
  );

/** What one looks for in the list: the operation, the size, the visit. */
function factsOf(map: BodyMap, isOfVisit: boolean): string {
  // Builds one line from the parts that apply; missing ones are filtered out and leave no stray
  // separator. A map with two marks from the present emergency visit reads "2 marks · ED visit
  // (current)", a replaced burn map without a visit "11.3% TBSA · earlier version". A burn map
  // without a numeric total falls back to its count of marks.
  const count = map.marks?.length ?? 0;
  const size =
    map.kind === 'burn' && typeof map.tbsaPercent === 'number'
      ? `${map.tbsaPercent}% TBSA`
      : counted(count, 'mark');
  // Undefined for an unknown or missing type, and then the part about the visit is left out.
  const visit = ENCOUNTER_KIND_LABELS[map.encounterType ?? ''];
  return [
    map.kind === 'surgical' && map.theatreBooking?.procedureName,
    size,
    visit && `${visit}${isOfVisit ? ' (current)' : ''}`,
    map.isLatest === false && 'earlier version',
  ]
    .filter(Boolean)
    .join(' · ');
}
