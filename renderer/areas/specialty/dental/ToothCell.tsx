/*
 * Draws one tooth as a button in a grid cell, and separately the line of dmft figures for a chart.
 * The state of the tooth goes into data attributes for the styling, and the same facts are put
 * into words for the button's label, since the drawing itself is hidden from screen readers.
 * Nothing is stored here: a click reports the tooth number through onPick.
 */
import { UnstyledButton } from '@mantine/core';
import { memo } from 'react';
import type { DentalChart, ToothState } from './dentalRecords';
import { dmftText } from './dentalRecords';
import { DENTITIONS, type DentitionKey, SURFACE_NAMES, surfacesOf, WHOLE_MARKS } from './teeth';

/** The areas of a tooth's drawing: top, bottom, left, right, middle. */
export const AREAS = [
  'M0 0H40L28 12H12Z',
  'M0 40H40L28 28H12Z',
  'M0 0L12 12V28L0 40Z',
  'M40 0L28 12V28L40 40Z',
  'M12 12H28V28H12Z',
] as const;

/**
 * Parts that do not apply are dropped before joining, so no stray commas remain: a missing tooth
 * 16 without surface findings reads "Tooth 16, missing". A surface that SURFACE_NAMES does not
 * know is read out by its key.
 */
const nameOf = (number: number, tooth?: ToothState): string => {
  const whole = tooth?.whole;
  const surfaces = Object.entries(tooth?.surfaces ?? {});
  return [
    `Tooth ${number}`,
    whole && (whole === 'missing' ? 'missing' : whole.replaceAll('_', ' ')),
    ...surfaces.map(([surface, found]) => `${SURFACE_NAMES[surface] ?? surface} ${found}`),
  ]
    .filter(Boolean)
    .join(', ');
};

interface ToothCellProps {
  number: number;
  tooth?: ToothState;
  selected: boolean;
  /** Where the Tab key enters the chart. */
  entrance: boolean;
  /**
   * Should keep its identity between renders; a new function each time would make the memo redraw
   * all the teeth.
   */
  onPick: (number: number) => void;
}

/** One tooth of the chart: its number, its surfaces, and what was done or is planned. */
export const ToothCell = memo(function ToothCell(props: ToothCellProps) {
  const { number, tooth, selected, entrance, onPick } = props;
  const whole = tooth?.whole;
  const isMissing = whole === 'missing';
  // Each pending item becomes one dot under the tooth, so two of them print "• •" after the mark
  // for the whole tooth. A missing tooth shows its cross and no mark, but keeps its dots.
  const planned = tooth?.pending.length ?? 0;
  // data-tooth has to stay on the element that takes the focus: ToothChart reads it from the key
  // event and searches by it for the next tooth. The surfaces from surfacesOf are matched to AREAS
  // by position, so their order decides which part of the drawing is coloured.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table of buttons
    // biome-ignore lint/a11y/useFocusableInteractive: its button takes the focus
    <div role="gridcell">
      <UnstyledButton
        className="dn-cell"
        data-tooth={number}
        data-planned={planned > 0 || undefined}
        tabIndex={entrance ? 0 : -1}
        aria-pressed={selected}
        aria-label={nameOf(number, tooth)}
        onClick={() => onPick(number)}
      >
        <b>{number}</b>
        <svg
          className="dn-tooth"
          data-whole={whole}
          viewBox="-2 -2 44 44"
          width={34}
          height={34}
          aria-hidden="true"
        >
          {surfacesOf(number).map((surface, at) => (
            <path key={surface} d={AREAS[at]} data-found={tooth?.surfaces[surface]} />
          ))}
          <rect className="dn-outline" width={40} height={40} rx={2} />
          {isMissing && <path className="dn-cross" d="M0 0L40 40M40 0L0 40" />}
        </svg>
        <small>
          {[whole && !isMissing && (WHOLE_MARKS[whole] ?? whole), ...'•'.repeat(planned)]
            .filter(Boolean)
            .join(' ')}
        </small>
      </UnstyledButton>
    </div>
  );
});

interface DmftSummaryProps {
  chart: Pick<DentalChart, 'dmft'>;
  dentition: DentitionKey;
}

/**
 * The dentition selects which of the chart's dmft figures is put into words; without any text
 * nothing is drawn.
 */
export function DmftSummary({ chart, dentition }: DmftSummaryProps) {
  const text = dmftText(chart, DENTITIONS[dentition].dmft);
  return text ? <span title="Decayed, missing and filled teeth">{text}</span> : null;
}
