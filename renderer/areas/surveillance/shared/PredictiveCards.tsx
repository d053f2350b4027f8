/*
 * Draws forecasts as cards, the outbreak risk as one bar for each district, and recommendations in
 * a dialog. The components keep no state: figures, days and period come in as props, and choices
 * go back through callbacks. Much of the colouring hangs on the texts themselves, so a reworded
 * value or trend can change how a card looks.
 */
import { Box, Button, Group, Select, Skeleton, Text } from '@mantine/core';
import { IconAlertTriangle, IconChartLine, IconLayoutDashboard, IconUsers } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { timeNow } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageCard } from '#ui/page/PageCard';
import {
  INSIGHT_LEVELS,
  type InsightLevel,
  PREDICTIVE_RISK_PERIODS,
  predictiveRiskLevel,
  readable,
} from '../vocabulary';
import { DayRange, type Days } from './DayRange';
import './predictive-cards.css';

/**
 * The keys are the kinds that a card's `icon` may name; its type is taken from here, so a new kind
 * starts with an entry in this object.
 */
const ICONS = {
  visits: IconLayoutDashboard,
  risk: IconAlertTriangle,
  staff: IconUsers,
  anomalies: IconChartLine,
};

export interface PredictiveCard {
  /**
   * Also the React key in `PredictiveAnalyticsCard`, so two cards of one list must not share it.
   */
  icon: keyof typeof ICONS;
  /**
   * A lone '—' means that nothing is known, and the badge is left out.
   */
  confidence: string;
  /**
   * The exact text 'High' turns the trend line red; 'high' would not.
   */
  value: string;
  desc: string;
  /**
   * A leading '+' is read by `trendColorOf` as the sign of a rise.
   */
  trend: string;
  footer: string;
  /**
   * Six-digit hex: the icon's background appends '20' as its opacity, so '#15803D' becomes
   * '#15803D20', about an eighth opaque. A colour name or a `var(...)` would give no valid
   * background there.
   */
  color: string;
  badgeBg: string;
  badgeText: string;
}

interface PredictiveKpiCardProps extends PredictiveCard {
  /**
   * Left out, it is red for 'High' and green for everything else, without the grey that
   * `trendColorOf` knows.
   */
  trendColor?: string;
}

/** One expected figure, with how sure the server is of it. */
export function PredictiveKpiCard(props: PredictiveKpiCardProps) {
  const { icon, confidence, value, desc, trend, footer, color, badgeBg, badgeText } = props;
  const { trendColor = value === 'High' ? '#B91C1C' : '#15803D' } = props;
  const Icon = ICONS[icon];
  return (
    <article className="pc-card">
      <strong>
        <i style={{ background: `${color}20`, color }}>
          <Icon size={16} />
        </i>
        {value}
      </strong>
      {confidence !== '—' && <span style={{ background: badgeBg, color: badgeText }}>{confidence}</span>}
      <p>{desc}</p>
      <small style={{ color: trendColor }}>{trend}</small>
      <small>{footer}</small>
    </article>
  );
}

/**
 * 'High' is asked first, so a high value with the trend '+5%' is red and not green. Any other
 * value with '+5%' is green, and with '-5%' or no sign it is grey.
 */
const trendColorOf = ({ value, trend }: PredictiveCard) =>
  value === 'High' ? '#B91C1C' : trend.startsWith('+') ? '#15803D' : '#64748B';

interface PredictiveAnalyticsCardProps {
  /**
   * While this is empty, four still placeholders take the place of the cards.
   */
  insights: readonly PredictiveCard[];
  onViewDetails: () => void;
  selectedDate: Days;
  onDateChange: (days: Days) => void;
}

/** The forecasts in short, with the way to all of them. */
export function PredictiveAnalyticsCard(props: PredictiveAnalyticsCardProps) {
  const { insights, onViewDetails, selectedDate, onDateChange } = props;
  const today = timeNow().toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' });
  return (
    <PageCard
      title={
        <>
          Predictive Analytics{' '}
          <Text span size="sm" c="dimmed">
            {today}
          </Text>
        </>
      }
      tools={<DayRange label="Forecasts" value={selectedDate} onChange={onDateChange} />}
    >
      <div className="pc-cards">
        {insights.length === 0
          ? [1, 2, 3, 4].map(each => <Skeleton key={each} height={112} radius="lg" animate={false} />)
          : insights.map(card => (
              <PredictiveKpiCard key={card.icon} {...card} trendColor={trendColorOf(card)} />
            ))}
      </div>
      <Button variant="default" mt="md" onClick={onViewDetails}>
        View Full Predictive Analytics
      </Button>
    </PageCard>
  );
}

interface PredictiveOutbreakRiskCardProps {
  /** `isUnknown`: the server told of none, which is no low risk. */
  risks: readonly { label: string; further?: string; value: number; isUnknown?: boolean }[];
  period: string;
  /** The days of that period. */
  days?: string;
  onPeriodChange: (period: string) => void;
}

export function PredictiveOutbreakRiskCard(props: PredictiveOutbreakRiskCardProps) {
  const { risks, period, days, onPeriodChange } = props;
  return (
    <PageCard
      title="Outbreak Risk Score"
      tools={
        <Group gap="xs">
          <small>{days}</small>
          <Select
            size="xs"
            w={130}
            aria-label="Period of the risk"
            allowDeselect={false}
            data={PREDICTIVE_RISK_PERIODS}
            value={period}
            onChange={chosen => chosen && onPeriodChange(chosen)}
          />
        </Group>
      }
    >
      <Box role="region" className="pc-risks" tabIndex={0} aria-label="Risk by district">
        {risks.map(({ label, further, value, isUnknown }) => {
          // The later spread wins: a district that nobody reported on gets grey in place of the
          // colours its number would give. Where `isUnknown` is false or missing, that spread adds
          // nothing.
          const level = {
            ...predictiveRiskLevel(value),
            ...(isUnknown && { color: '#64748B', background: '#F1F5F9' }),
          };
          // The bar is held between 0 and 100 percent so that it cannot leave its track, while the
          // figure beside it is printed as it came: 130 fills the bar and reads "130%".
          return (
            <div key={label} className="pc-risk">
              <span>
                {label}
                {isUnknown && <small> (not reported)</small>}
                {further && <small> Also unusual: {further}</small>}
              </span>
              <span
                className="pc-level"
                style={{ background: level.background, color: readable(level.color) }}
              >
                {level.label}
              </span>
              <div>
                <i style={{ width: `${Math.min(100, Math.max(0, value))}%`, background: level.color }} />
              </div>
              <b>{value}%</b>
            </div>
          );
        })}
      </Box>
    </PageCard>
  );
}

interface AiInsightsModalProps {
  insights: readonly { level: InsightLevel; title: string; desc: string }[];
  onClose: () => void;
}

export const AiInsightsModal = ({ insights, onClose }: AiInsightsModalProps) => (
  <Dialog
    title="AI Insights & Recommendations"
    sub={counted(insights.length, 'active recommendation')}
    onClose={onClose}
  >
    {insights.map(({ level, title, desc }) => {
      // The level alone decides the label and the colours, so each entry needs only its level and
      // its texts.
      const { label, color, background } = INSIGHT_LEVELS[level];
      return (
        <div key={`${title} ${desc}`} className="pc-insight" style={{ borderColor: color, background }}>
          <Tag className="pc-insight-level">{label}</Tag>
          <b>{title}</b>
          <p>{desc}</p>
        </div>
      );
    })}
  </Dialog>
);
