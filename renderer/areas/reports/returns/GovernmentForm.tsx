/*
 * Draws one return on the screen for checking. The loaded answer is first turned into a prepared
 * one, and the tiles, the tables and the notes of the cards all read from that same object. The
 * open tab belongs to the caller: the tab strip only reports the index that was asked for, and the
 * cards change once it comes back as a prop.
 */
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useMemo } from 'react';
import type { Fields } from '#core/kit/answers';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { FormTable } from './FormTable';
import type { FormCard, FormFigure } from './forms/formParts';
import { drawTable, figureText, isUnreportedRate } from './formValues';
import { type GovernmentFormDefinition, preparedAnswer } from './governmentForms';
import './returns.css';

interface GovernmentFormProps {
  form: GovernmentFormDefinition;
  /** The loaded answer. Never give it one that did not come: it would read as a month without cases. */
  data: Fields | null;
  startDate: string;
  endDate: string;
  /** Counted from 0. */
  activeTab: number;
  onTabChange: (tab: number) => void;
}

/** A return as it is checked on the screen. */
export function GovernmentForm(props: GovernmentFormProps) {
  const { form, data, startDate, endDate, activeTab, onTabChange } = props;
  // Keeps the same object until the form, the loaded answer or a day changes. The memo in CardOf
  // compares by identity, so a fresh object on each render would have every table worked out
  // again.
  const answer = useMemo(
    () => preparedAnswer(form, data, startDate, endDate),
    [form, data, startDate, endDate],
  );
  const { tabs = [] } = form;
  // A form without tabs shows its first group of cards, whatever the index says. An index with no
  // group gives an empty list, and then the tiles stand without cards.
  const cards = (tabs.length > 0 ? form.cards[activeTab] : form.cards[0]) ?? [];
  return (
    <>
      <StatTiles tiles={form.tiles.map(figure => tileOf(answer, figure))} />
      {tabs.length > 0 && (
        <ViewTabs
          label="Part of the form"
          value={String(activeTab)}
          onChange={tab => onTabChange(Number(tab))}
          options={tabs.map((label, tab) => ({ value: String(tab), label }))}
        />
      )}
      <div className="gr-cards">
        {cards.map(card => (
          <div key={`${form.id} ${card.title}`} data-beside={card.beside}>
            <CardOf card={card} answer={answer} />
          </div>
        ))}
      </div>
    </>
  );
}

function tileOf(answer: Fields, figure: FormFigure) {
  // Coloured by the written text, not by the number: a plain count that the answer leaves out is
  // written "0" too, so it stays uncoloured like a counted 0.
  const value = figureText(answer, figure);
  return {
    label: figure.label,
    value,
    color: figure.grave && value !== '0' ? 'critical' : undefined,
    detail: isUnreportedRate(answer, figure) ? 'not reported' : undefined,
  };
}

function CardOf({ card, answer }: { card: FormCard; answer: Fields }) {
  const { title, subtitle, note } = card;
  const table = useMemo(() => drawTable(answer, card), [answer, card]);
  // A note looks at the figures themselves and may have nothing to say; then no warning is drawn.
  const said = note?.(answer);
  const heading = subtitle ? (
    <>
      {title} <span className="gr-subtitle">{subtitle}</span>
    </>
  ) : (
    title
  );
  return (
    <PageCard title={heading} flush>
      {said && <FormNote>{said}</FormNote>}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: people without a mouse scroll it by keyboard */}
      <section className="gr-scroll" tabIndex={0} aria-label={`${title}, rows`}>
        <FormTable of={table} />
      </section>
    </PageCard>
  );
}

/** What has to be known about the figures before they go out. */
export const FormNote = ({ children }: { children: ReactNode }) => (
  <p className="gr-note">
    <IconAlertTriangle size={16} style={{ flex: 'none' }} />
    <span>{children}</span>
  </p>
);
