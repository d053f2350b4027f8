/*
 * Lists the recorded gum chartings in a picker and draws the chosen one as index figures, sextant
 * codes, two traces and a full table. The parent owns the loading and the recording; only the
 * choice and the open state of the guide are held here. The chosen record goes to
 * PeriodontalRecordView, which formats the summary that came with it and passes the raw
 * measurements on to one PeriodontalTrace for each jaw.
 */
import { Button, Select, UnstyledButton } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import { PeriodontalTrace } from './PeriodontalTrace';
import { GUM_TITLES, gumsInWords, type PeriodontalRecord, SEXTANTS } from './periodontalRules';
import { DENTITIONS } from './teeth';

interface PeriodontalSectionProps {
  /**
   * Its data is absent until the first load is through; the picker stays hidden for that time,
   * because it needs at least one row.
   */
  charts: LoadedState<PeriodontalRecord[]>;
  /** The one that was just recorded. */
  newest: string;
  /**
   * Governs the record button alone; picking and reading chartings work without it.
   */
  canEdit: boolean;
  onRecord: () => void;
}

/** The gums: one charting for each examination, drawn with what the server reads from it. */
export function PeriodontalSection({ charts, newest, canEdit, onRecord }: PeriodontalSectionProps) {
  // The prop gives the starting value only. While the section stays mounted, the choice moves
  // through the picker and not through a new prop.
  const [chosen, setChosen] = useState(newest);
  const [isGuideOpen, setIsGuideOpen] = useState(false);
  const rows = charts.data ?? [];
  // An id that is not among the rows falls back to the first row: with rows a and b and c chosen,
  // a is shown and the picker displays a as well. The rows are taken in the order they arrive.
  // Without rows this is undefined, which is why the view below is drawn only when a record is
  // there.
  const shown = rows.find(({ _id }) => _id === chosen) ?? rows[0];
  return (
    <PageCard
      title={
        <>
          Periodontal charting{' '}
          <UnstyledButton
            className="dn-guide"
            title="How periodontal charting works"
            aria-label="Periodontal charting guide"
            onClick={() => setIsGuideOpen(true)}
          >
            <IconInfoCircle size={16} />
          </UnstyledButton>
        </>
      }
      flush
      tools={
        <div className="dn-tools">
          {rows.length > 0 && (
            <Select
              size="xs"
              w={190}
              aria-label="Select periodontal charting"
              data={rows.map(({ _id, recordedAt, summary }) => ({
                value: _id,
                label: `${formatDay(recordedAt)} · ${counted(summary.teeth, 'tooth', 'teeth')}`,
              }))}
              value={shown?._id ?? null}
              onChange={id => setChosen(id ?? '')}
              allowDeselect={false}
            />
          )}
          {canEdit && (
            <Button size="xs" variant="light" onClick={onRecord}>
              + Record periodontal chart
            </Button>
          )}
        </div>
      }
    >
      <Loaded
        from={charts}
        failed="The periodontal charts could not be loaded."
        empty={<p className="dn-none">No periodontal charting yet.</p>}
      >
        {() => shown && <PeriodontalRecordView record={shown} />}
      </Loaded>
      {isGuideOpen && <Guide onClose={() => setIsGuideOpen(false)} />}
    </PageCard>
  );
}

/**
 * A missing value becomes a dash, but 0 is a real score and reads 0.0; likewise 1 reads 1.0.
 */
const oneDecimal = (value: number | undefined) => value?.toFixed(1) ?? '—';

/**
 * The traces walk the adult tooth lists, while the table walks the measurements map in its
 * insertion order. The cells from gumsInWords are matched to GUM_TITLES by position, so both must
 * keep the same order, and the titles must differ from each other because they serve as keys.
 */
function PeriodontalRecordView({ record }: { record: PeriodontalRecord }) {
  const { measurements, notes, summary } = record;
  // The worst code, the greatest depth and the bleeding percentage may be absent. They are tested
  // for absence and not for truth, so a worst code of 0 or 0 % bleeding is printed as a figure.
  const { worst, sextants, ohis } = summary;
  return (
    <>
      <div className="dn-indices">
        {notes && <p className="dn-notes">{notes}</p>}
        <p>
          <b>BPE / CPITN</b> {worst !== undefined && `worst ${worst}`}
        </p>
        <dl>
          {SEXTANTS.map(([key, name, title]) => {
            // A sextant may have no entry in the map. It then keeps its place in the list with the
            // code "none" and a dash, so the sextants stay in the order of SEXTANTS. A code of 0
            // passes through as 0, since only absence leads to "none".
            const sextant = sextants.get(key);
            return (
              <div key={key} data-code={sextant?.code ?? 'none'} title={title}>
                <dt>{name}</dt>
                <dd>{sextant?.label || '—'}</dd>
              </div>
            );
          })}
        </dl>
        <p>
          <b>OHI-S</b>{' '}
          {ohis ? (
            <>
              <b>{oneDecimal(ohis.total)}</b> <span data-rating={ohis.rating}>{ohis.rating}</span> (DI-S{' '}
              {oneDecimal(ohis.diS)} · CI-S {oneDecimal(ohis.ciS)})
            </>
          ) : (
            'Not recorded'
          )}{' '}
          · <b>{summary.pockets4plus}</b> sites ≥4 mm · <b>{summary.pockets6plus}</b> ≥6 mm ·{' '}
          <b>{summary.maxDepth === undefined ? '—' : `${summary.maxDepth} mm`}</b> deepest ·{' '}
          <b>{summary.bleedingPercent ?? '—'}</b> % BOP
        </p>
      </div>
      <div className="dn-gums">
        <PeriodontalTrace label="Upper (buccal)" teeth={DENTITIONS.adult.upper} measurements={measurements} />
        <PeriodontalTrace label="Lower (buccal)" teeth={DENTITIONS.adult.lower} measurements={measurements} />
        <p className="dn-legend">
          <span data-of="pocket">Pocket depth (mm)</span>
          <span data-of="margin">Gingival margin / recession</span>
          <span data-of="blood">Bleeding on probing</span>
          <span>M1–M3 mobility · △ furcation</span>
        </p>
      </div>
      <details className="dn-done">
        <summary>All measurements</summary>
        <table className="dn-guide-table">
          <thead>
            <tr>
              {['Tooth', ...GUM_TITLES].map(title => (
                <th key={title} scope="col">
                  {title}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {[...measurements].map(([tooth, values]) => (
              <tr key={tooth}>
                <th scope="row">{tooth}</th>
                {gumsInWords(values).map((text, at) => (
                  <td key={GUM_TITLES[at]}>{text}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </details>
    </>
  );
}

/**
 * Each row is field, meaning and range, in the order of the table's columns, and the field doubles
 * as the React key, so it must be unique. The ranges are words for the reader; the limits that the
 * capture form puts on its inputs come from periodontalRules.
 */
const GUIDE = [
  ['PD', 'Pocket depth — gum margin to the base of the pocket', 'mm · healthy ≤3, pocketing ≥4, deep ≥6'],
  ['Rec', 'Gingival recession — gum margin below the tooth neck (CEJ)', 'mm'],
  ['BOP', 'Bleeding on probing — tick if the site bleeds', 'yes / no'],
  ['Mob', 'Tooth mobility (Miller)', '0–3'],
  ['Furc', 'Furcation involvement between molar roots', '0–3'],
  ['Deb', 'Debris / plaque (OHI-S)', '0–3'],
  ['Calc', 'Calculus / tartar (OHI-S)', '0–3'],
] as const;

/**
 * The sites and index teeth are written out by hand here, so a change to SITES or OHIS_TEETH has
 * to be repeated in this text. For the attachment loss it describes, a pocket of 5 mm with 2 mm of
 * recession makes 7 mm.
 */
const Guide = ({ onClose }: { onClose: () => void }) => (
  <Dialog title="Periodontal charting — what it records" size={640} onClose={onClose}>
    <p>
      A six-site periodontal exam. For each tooth you record measurements at six points around it — three on
      the cheek side (<b>buccal: DB · B · MB</b>) and three on the tongue side (<b>lingual: DL · L · ML</b>).
    </p>
    <table className="dn-guide-table">
      <thead>
        <tr>
          <th>Field</th>
          <th>Meaning</th>
          <th>Range</th>
        </tr>
      </thead>
      <tbody>
        {GUIDE.map(([field, meaning, range]) => (
          <tr key={field}>
            <th>{field}</th>
            <td>{meaning}</td>
            <td>{range}</td>
          </tr>
        ))}
      </tbody>
    </table>
    <p>
      <b>Workflow:</b> probe each tooth, enter PD (and Rec where the gum has receded), tick BOP where it
      bleeds, and grade mobility/furcation. <b>Deb & Calc</b> are recorded only on the six{' '}
      <b>OHI-S index teeth — 16, 11, 26, 36, 31, 46</b> — which give the hygiene (OHI-S) score. Attachment
      loss = PD + Rec. The chart derives the BPE/CPITN sextant scores, the worst-3 summary, and %BOP
      automatically. Leave a tooth blank to skip it.
    </p>
  </Dialog>
);
