/*
 * Shows one saved body map read-only: a heading with whatever actions the parent allows, the
 * figures with their marks, and beside them the list that explains those marks. For a burn map the
 * side column also gets the burn totals and a line per burned region. Nothing is loaded or kept
 * here; the map, the age band and the photos come in as props, and the buttons just call back to
 * the parent. One numbering, computed once from the marks, feeds both the figures and the list, so
 * a number on the body leads to the right entry.
 */
import { Button, Group, Title } from '@mantine/core';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import type { BodyMap } from '../services/bodyMap';
import {
  type AgeBand,
  BODY_VIEWS,
  bodyMapKindLabel,
  burnDepthLabel,
  figureForAgeBand,
  markTypeLabel,
  regionLabel,
} from '../services/bodyRegions';
import { regionPercent } from '../services/burnRules';
import { BodyFigure } from '../shared/body-maps/BodyFigure';
import { burnedPart, mapTime, markSize, numbersOf } from '../shared/body-maps/mapTexts';
import { BurnSummaryPanel } from './BurnSummaryPanel';
import { DepthKey, DepthSwatch } from './DepthKey';
import { PhotoThumbs } from './PhotoThumbs';
import { formatBookingLabel } from './theatreBookings';
import type { PatientPhotos } from './usePatientPhotos';

interface BodyMapDetailProps {
  map: BodyMap;
  /**
   * Null when no age is known. It is still handed to figureForAgeBand and regionPercent, so both
   * have to cope with null.
   */
  band: AgeBand | null;
  photos: PatientPhotos;
  /** Each is there only where it is allowed. */
  onCompare?: () => void;
  /**
   * Leaving a callback out hides its button, so the parent decides about permission by passing or
   * withholding it.
   */
  onUpdate?: () => void;
  onRemove?: () => void;
}

/** One version in full. */
export function BodyMapDetail({ map, band, photos, onCompare, onUpdate, onRemove }: BodyMapDetailProps) {
  // Hooks must run on every render, so the call stays unconditional and the flag says whether this
  // map needs the zone. It is used to word the theatre booking, which other kinds do not show.
  const zone = useRosterZone(map.kind === 'surgical');
  const marks = map.marks ?? [];
  // Looked up by mark id. Figures and list must share this result, or the numbers on the body
  // would stop matching the entries.
  const numbers = numbersOf(marks);
  const isBurn = map.kind === 'burn';
  // A map counts as replaced only when isLatest is exactly false; a map without the field is shown
  // as current. The role appears only together with a name.
  return (
    <article className="bm-detail">
      <Group align="start" gap="xs" mb="md">
        <div className="bm-head">
          <Title order={3}>{bodyMapKindLabel(map.kind) ?? 'Body map'}</Title>
          <p>
            {mapTime(map.recordedAt)}
            {map.recordedByName && ` · ${map.recordedByName}`}
            {map.recordedByName && map.recordedByRole && ` (${map.recordedByRole})`}
            {map.isLatest === false && ' · replaced by a newer version'}
          </p>
          {map.kind === 'surgical' && (
            <p>
              {map.theatreBooking
                ? `Operation: ${formatBookingLabel(map.theatreBooking, zone)}`
                : 'Not linked to a theatre booking'}
            </p>
          )}
        </div>
        {onCompare && (
          <Button variant="default" size="xs" onClick={onCompare}>
            Compare
          </Button>
        )}
        {onUpdate && (
          <Button size="xs" onClick={onUpdate}>
            Update
          </Button>
        )}
        {onRemove && (
          <Button variant="subtle" color="red" size="xs" onClick={onRemove}>
            Remove
          </Button>
        )}
      </Group>
      <div className="bm-board">
        <div className="bm-figures">
          {BODY_VIEWS.map(view => (
            <BodyFigure
              key={view}
              view={view}
              figure={figureForAgeBand(band)}
              marks={marks}
              markNumbers={numbers}
              burnRegions={map.burnRegions ?? []}
            />
          ))}
          {isBurn && <DepthKey />}
        </div>
        <div className="bm-side">
          {isBurn && <BurnFacts map={map} band={band} />}
          {marks.length > 0 && (
            <ol className="bm-marks">
              {marks.map(mark => {
                // May come out empty; the separator is then dropped together with the size.
                const size = markSize(mark);
                // Photo ids with no entry in photos.byId turn into an empty array and vanish
                // through flatMap, so a photo that is not loaded leaves no gap or broken picture.
                return (
                  <li key={mark.id}>
                    <b>{numbers.get(mark.id)}</b>
                    <div>
                      {markTypeLabel(mark.type)}
                      <small>
                        {regionLabel(mark.regionId)}
                        {size && ` · ${size}`}
                      </small>
                      {mark.notes && <p>{mark.notes}</p>}
                      <PhotoThumbs
                        photos={(mark.photoIds ?? []).flatMap(id => photos.byId.get(id) ?? [])}
                        urlFor={photos.urlFor}
                      />
                    </div>
                  </li>
                );
              })}
            </ol>
          )}
          {map.notes && <p className="bm-notes">{map.notes}</p>}
        </div>
      </div>
    </article>
  );
}

function BurnFacts({ map, band }: { map: BodyMap; band: AgeBand | null }) {
  const { tbsaPercent, tbsaBreakdown } = map;
  // Stands in when a map has a total but no breakdown by depth. Without a numeric total the panel
  // gets null instead, so these zeros never appear as a result by themselves.
  const breakdown = tbsaBreakdown ?? {
    partialThicknessPercent: 0,
    fullThicknessPercent: 0,
    superficialPercent: 0,
  };
  // Each region's share is its percentage for the age band times the burned fraction, rounded to
  // one decimal. A region worth 4.75% burned in full gives 47.5, rounded to 48, shown as 4.8%; one
  // worth 13% at fraction 0.5 shows 6.5%. The fraction is named only when it is below 1.
  return (
    <>
      <BurnSummaryPanel
        totals={typeof tbsaPercent === 'number' ? { tbsaPercent, ...breakdown } : null}
        plan={map.fluidPlan}
        flags={map.referralFlags}
        band={band}
      />
      <p>
        {map.burnTime ? `Burn at ${mapTime(map.burnTime)}` : 'Time of burn not recorded'}
        {map.weightKg && ` · ${map.weightKg} kg`}
      </p>
      <ul className="bm-burns">
        {(map.burnRegions ?? []).map(each => (
          <li key={each.regionId}>
            <DepthSwatch depth={each.depth} />
            <span>
              {regionLabel(each.regionId)}
              <small>
                {burnDepthLabel(each.depth)}
                {each.fraction < 1 && ` · ${burnedPart(each.fraction)}`} ·{' '}
                {Math.round(regionPercent(each.regionId, band) * each.fraction * 10) / 10}%
              </small>
            </span>
          </li>
        ))}
      </ul>
    </>
  );
}
