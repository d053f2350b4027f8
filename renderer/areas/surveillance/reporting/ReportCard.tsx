/*
 * Draws a card for one kind of report, with its state, progress, badges and the actions its newest
 * report allows. ReportCard decides whether that report is ready and hands ReportFiles an export
 * function already tied to its identifier. ReportFiles runs the export, blocks its buttons
 * meanwhile and tells of a failure. It is exported as well, so its buttons can be used outside a
 * card.
 */
import { Button, Group, Progress } from '@mantine/core';
import {
  IconActivityHeartbeat,
  IconAlertTriangle,
  IconBuildingHospital,
  IconCalendar,
  IconChartBar,
  IconCircleCheck,
  IconCircleX,
  IconLoader2,
  IconUsers,
} from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import type { ReportFormat } from './exportReport';
import './reporting.css';

/**
 * Keyed by the icon file names that the cards are given. The keys must match exactly, capitals
 * included; another name gets the bar chart.
 */
const ICONS: Readonly<Record<string, typeof IconUsers>> = {
  'patient.svg': IconUsers,
  'checkmark-circle-02.svg': IconActivityHeartbeat,
  'hugeicons_cancel-circle.svg': IconCircleX,
  'Hospital.svg': IconBuildingHospital,
  'alert-01.svg': IconAlertTriangle,
};

/**
 * A status that is not listed, such as Failed, has no icon and shows its word alone.
 */
const STATUS_ICONS: Readonly<Record<string, typeof IconUsers>> = {
  Ready: IconCircleCheck,
  Generating: IconLoader2,
  Scheduled: IconCalendar,
};
/**
 * The card here does not read these colours; it passes the status to the styles through
 * data-status.
 */
export const REPORT_STATUS_COLORS: Readonly<Record<string, string>> = {
  Ready: 'good',
  Generating: 'info',
  Scheduled: 'info',
  Failed: 'urgent',
};

/** Letters that the file can't print are told where somebody chooses it. */
const PDF_HINT = 'The PDF prints letters without their marks: “Sāmoa” reads “Samoa”. Excel keeps them.';

interface ReportFilesProps {
  /** What the buttons are about: "Dengue, weekly". */
  title: string;
  /**
   * Says that the report can't be exported yet; a running export blocks the buttons separately.
   */
  disabled: boolean;
  onExport: (format: ReportFormat) => Promise<void>;
}

/** The two files of a report. */
export function ReportFiles({ title, disabled, onExport }: ReportFilesProps) {
  // One action serves both formats, so while the PDF is being made the Excel button is blocked
  // too, and the other way round.
  const save = useAction(onExport, {
    done: false,
    // Nothing is shown to the user unless the export function rejects; one that swallows its error
    // would look like a success.
    onFailed: () => Toast.error(`“${title}” could not be exported.`),
  });
  // The reason for a disabled button replaces the hint, but only where the report is not ready,
  // not while an export is running.
  const button = (format: ReportFormat, label: string, hint?: string) => (
    <Button
      variant="default"
      size="compact-sm"
      title={disabled ? 'The report is not ready yet' : hint}
      aria-label={`${label} of ${title}`}
      disabled={disabled || save.busy}
      onClick={() => save.run(format)}
    >
      {label}
    </Button>
  );
  return (
    <>
      {button('pdf', 'PDF', PDF_HINT)}
      {button('excel', 'Excel')}
    </>
  );
}

export interface ReportCardProps {
  /**
   * Empty where there is no report to act on; the card then offers neither an export nor sending,
   * whatever its status says.
   */
  id: string;
  icon: string;
  title: string;
  desc: string;
  status: string;
  /**
   * A percentage, drawn only while the status is Generating.
   */
  progress: number;
  date: string;
  /**
   * Labels have to differ within a card, as each one is the key of its tag; the type becomes part
   * of a class name.
   */
  badges?: { label: string; type: string }[];
  /**
   * Must return the promise of the whole export, since the buttons stay blocked and failures are
   * noticed through it.
   */
  onExport: (reportId: string, format: ReportFormat) => Promise<void>;
  /** Absent for those who may not send reports. */
  onDistribute?: (reportId: string) => void;
}

/** A kind of report with the state of its newest one. */
export function ReportCard(props: ReportCardProps) {
  const { id, icon, title, desc, status, progress, date, badges = [], onExport, onDistribute } = props;
  const [Icon, StatusIcon] = [ICONS[icon] ?? IconChartBar, STATUS_ICONS[status]];
  // Both conditions are needed: the status alone could enable buttons that would pass on an empty
  // identifier.
  const isReady = Boolean(id) && status === 'Ready';
  return (
    <article className="sr-card" data-status={status}>
      <header>
        <Icon size={20} aria-hidden />
        <h3>{title}</h3>
        <span className="sr-status">
          {StatusIcon && (
            <StatusIcon size={14} aria-hidden className={status === 'Generating' ? 'sr-turns' : ''} />
          )}
          {status}
        </span>
      </header>
      {desc && <p>{desc}</p>}
      {badges.length > 0 && (
        <Group gap={4}>
          {badges.map(({ label, type }) => (
            <Tag key={label} className={`sr-badge-${type}`}>
              {label}
            </Tag>
          ))}
        </Group>
      )}
      {status === 'Generating' && <Progress value={progress} aria-label={`${title}: ${progress}%`} />}
      <footer>
        <small>{date}</small>
        <ReportFiles title={title} disabled={!isReady} onExport={format => onExport(id, format)} />
        {isReady && onDistribute && (
          <Button size="compact-sm" aria-label={`Send ${title}`} onClick={() => onDistribute(id)}>
            Send
          </Button>
        )}
      </footer>
    </article>
  );
}
