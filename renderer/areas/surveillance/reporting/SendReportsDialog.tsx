/*
 * Shows what is about to be sent, what is missing in it and who gets it, then asks the server to
 * distribute it. Cards, recipients and facility coverage load separately, so one failing leaves
 * the others usable. The chosen frequency ties them together: it filters the cards into the list
 * of reports, picks the recipients offered as a group, and goes into the request. The report on
 * view is loaded as CSV and drawn as a table. A successful request closes the dialog, while a
 * failed one leaves it open with its choices.
 */
import { Alert, Button, Checkbox, Group, Select, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { asText, expectRecord, inside, isRecord } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { type Coverage, coverageOf } from '../overview/overviewRules';
import { reportRecipientOf } from '../services/reportRecipient';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { reportCsv } from './exportReport';
import { parseCsvText } from './pdf/csvText';
import { REPORT_FREQUENCIES, type ReportCardEntry, reportCardEntry, reportCardsIn } from './reportRules';
import './reporting.css';

/**
 * The values go to the server as they stand; the labels are for the screen.
 */
const CHANNELS = [
  { value: 'email', label: 'E-mail' },
  { value: 'sms', label: 'SMS' },
];
/**
 * Gives the word used inside sentences, such as the dialog's title. A frequency missing from the
 * list is shown as it came, so the text never has a gap.
 */
const wordOf = (frequency: string) =>
  REPORT_FREQUENCIES.find(({ value }) => value === frequency)?.label.toLowerCase() ?? frequency;

/** A report as it leaves the house. */
function Paper({ report }: { report: ReportCardEntry }) {
  // The report's id is the choice this load depends on. The dialog also keys this component by
  // that id, so picking another report mounts a new one and the old table can't stand under a new
  // title.
  const table = useLoaded({
    choice: [report.id],
    // A report without a table comes back as an empty text, which parses to no rows and so leads
    // to the "holds no figures" message.
    load: async signal => parseCsvText(await reportCsv(report.id, signal)),
  });
  // The first row is taken as the header and left out of the count: "Region,Cases" followed by
  // "North,12" reads "Rows: 1", the same number that the PDF prints.
  return (
    <article className="sr-paper">
      <h3>{report.title}</h3>
      <Loaded from={table} failed="The report could not be loaded." empty="This report holds no figures.">
        {([header = [], ...rows]) => (
          <>
            <p>
              Period: {report.period} · Generated: {report.date} · Rows: {rows.length}
            </p>
            <div className="sr-sheet">
              <table>
                <thead>
                  <tr>
                    {header.map(title => (
                      <th key={title}>{title}</th>
                    ))}
                  </tr>
                </thead>
                <tbody>
                  {rows.map((row, at) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: rows of a file are told apart by their place
                    <tr key={at}>
                      {row.map((cell, column) => (
                        // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
                        <td key={column}>{cell}</td>
                      ))}
                    </tr>
                  ))}
                </tbody>
              </table>
            </div>
          </>
        )}
      </Loaded>
    </article>
  );
}

/** Whoever has not reported is missing in the figures. */
function Silent({ count, coverage }: { count: number; coverage: LoadedState<Coverage> }) {
  // Stale and offline facilities both count as silent: 3 stale and 2 offline make 5. Before the
  // coverage has arrived all three numbers are 0.
  const { total = 0, stale = 0, offline = 0 } = coverage.data ?? {};
  const silent = stale + offline;
  // A failed load must come before the zero check below. Its numbers are 0 too, and the dialog
  // would otherwise look as if everyone had reported.
  if (coverage.error && !coverage.data)
    return (
      <Alert color="warning" icon={<IconAlertTriangle size={18} />} title="Nobody knows who has reported">
        The server did not tell which facilities are missing in these figures.
      </Alert>
    );
  // Covers two cases: everyone has reported, or the answer is still on its way.
  if (silent === 0) return null;
  return (
    <Alert
      color="warning"
      icon={<IconAlertTriangle size={18} />}
      title={`${silent} of ${counted(total, 'facility', 'facilities')} have not reported lately`}
    >
      What they have not sent yet is missing in {count === 1 ? 'this report' : `all ${count} reports`}.
    </Alert>
  );
}

interface SendReportsDialogProps {
  /** The one whose "Send" was pressed: its frequency is preset, and it is shown first. */
  card: Pick<ReportCardEntry, 'id' | 'frequency'>;
  onClose: () => void;
}

/**
 * Sends the newest reports of one frequency. The request names no single report, so all that leave are shown, with what is
 * missing in them and to whom they go.
 */
export function SendReportsDialog({ card, onClose }: SendReportsDialogProps) {
  // A card without a frequency counts as weekly, here and in the filter below. Both fallbacks must
  // agree, or the card whose button was pressed would be missing from its own dialog.
  const [frequency, setFrequency] = useState(card.frequency || 'weekly');
  // This is a wish, not a promise: the report may not be among those of the chosen frequency,
  // which `shown` settles below.
  const [shownId, setShownId] = useState(card.id);
  const [channels, setChannels] = useState(['email']);
  // Holds e-mail addresses, the same values the checkboxes carry. It is kept when the frequency
  // changes, so people picked for the weekly reports stay ticked after a switch to monthly.
  const [chosen, setChosen] = useState<string[]>([]);

  // Loads the cards itself, without a category, because the request goes by frequency alone. The
  // page's own list may be narrowed to one category and would then show too few.
  const cards = useLoaded({
    load: async signal =>
      reportCardsIn(await surveillanceApiClient.getReportCards({}, { signal })).map(reportCardEntry),
  });
  const recipients = useLoaded({
    load: async signal =>
      reportRecipientOf.list(await surveillanceApiClient.getReportRecipients({}, { signal })),
  });
  // Only the overall numbers are used here, so a single facility is asked for.
  const coverage = useLoaded({
    load: async signal =>
      coverageOf(
        expectRecord(await surveillanceApiClient.getFacilityCoverage({ page: 1, limit: 1 }, { signal })),
        undefined,
      ),
  });
  // A report has to exist, be ready and match the frequency. These are the reports that the button
  // counts and the list shows.
  const reports = (cards.data ?? []).filter(
    each => each.id && each.status === 'Ready' && (each.frequency || 'weekly') === frequency,
  );
  // After a change of frequency the earlier id is usually no longer in the list, so the first
  // report takes its place. With an empty list this is undefined and no paper is drawn.
  const shown = reports.find(report => report.id === shownId) ?? reports[0];
  const periods = [...new Set(reports.map(({ period }) => period))];
  const word = wordOf(frequency);
  // Roles are compared in lower case, so a recipient with the role "Weekly" belongs to the
  // frequency "weekly".
  const ofFrequency = (recipients.data ?? []).filter(({ roles }) =>
    roles.some(role => role.toLowerCase() === frequency),
  );

  const sendReportDistribution = useAction(
    async () => {
      // The send button is blocked by missing reports, not by missing channels or people. Those
      // two are caught here, before a request goes out, and appear as the action's error.
      if (channels.length === 0) throw new Error('Select at least one channel');
      if (chosen.length === 0) throw new Error('Select at least one recipient');
      const answer = await surveillanceApiClient.distributeReports({
        frequency,
        channels,
        recipients: chosen,
      });
      // The server's message may lie within `data` or beside it. Without one the text is made
      // here: two chosen people give "Distribution queued for 2 recipient(s)".
      const { data } = inside(answer);
      const said = isRecord(data) ? data : inside(answer);
      return asText(said.message) || `Distribution queued for ${chosen.length} recipient(s)`;
    },
    { done: message => message, failed: 'Distribution failed', onDone: onClose },
  );
  // Emptiness is judged by the filtered reports, since cards can be loaded with none of this
  // frequency among them. The list shows each report's period when there are several, and its
  // status when all share one. Choosing a whole group joins it to those already ticked through a
  // set: with a and b chosen, adding b and c gives a, b, c. Any chosen recipient marks the dialog
  // as unsaved, whereas a changed frequency or channel does not.
  return (
    <Dialog
      title={`Send the ${word} reports`}
      // Its line is there before the days are: all fields stand below it.
      sub={periods.join(' and ') || '\u00a0'}
      size={1080}
      onClose={onClose}
      busy={sendReportDistribution.busy}
      unsaved={chosen.length > 0}
      foot={leave => (
        <div className="sr-foot">
          <span>What has been sent can't be called back.</span>
          <Button variant="default" disabled={sendReportDistribution.busy} onClick={leave}>
            Cancel
          </Button>
          <Button
            disabled={reports.length === 0}
            loading={sendReportDistribution.busy}
            onClick={() => sendReportDistribution.run()}
          >
            Send {counted(reports.length, 'report')} to {counted(chosen.length, 'recipient')}
          </Button>
        </div>
      )}
    >
      <div className="sr-page">
        <div>
          <Loaded
            from={cards}
            failed="The reports could not be loaded."
            isEmpty={() => reports.length === 0}
            empty={`No ${word} report is ready.`}
          >
            {() => (
              <>
                <div className="sr-files">
                  {reports.map(({ id, title, period, status }) => (
                    <UnstyledButton key={id} aria-pressed={id === shown?.id} onClick={() => setShownId(id)}>
                      <b>{title}</b>
                      <small>{periods.length > 1 ? period : status}</small>
                    </UnstyledButton>
                  ))}
                </div>
                {shown && <Paper key={shown.id} report={shown} />}
              </>
            )}
          </Loaded>
        </div>
        <div className="sr-send">
          <ActionError of={sendReportDistribution} mb={0} />
          <Select
            label="Frequency"
            data={REPORT_FREQUENCIES}
            allowDeselect={false}
            value={frequency}
            onChange={value => value && setFrequency(value)}
          />
          {reports.length > 0 && <Silent count={reports.length} coverage={coverage} />}
          <Below of={[cards, coverage]}>
            <section>
              <h3>
                Recipients
                {ofFrequency.length > 0 && (
                  <Button
                    variant="subtle"
                    size="compact-xs"
                    onClick={() =>
                      setChosen([...new Set([...chosen, ...ofFrequency.map(({ email }) => email)])])
                    }
                  >
                    Choose all {word} ones
                  </Button>
                )}
              </h3>
              <Loaded
                from={recipients}
                failed="The recipients could not be loaded."
                empty="Nobody gets reports yet. Add people in the settings, under Notifications & Distribution."
              >
                {people => (
                  <Checkbox.Group value={chosen} onChange={setChosen}>
                    <ul className="sr-people">
                      {people.map(({ _id, name, email, roles }) => (
                        <li key={_id || email}>
                          <Checkbox
                            value={email}
                            label={name || email}
                            description={[email, ...roles].join(' · ')}
                          />
                        </li>
                      ))}
                    </ul>
                  </Checkbox.Group>
                )}
              </Loaded>
            </section>
          </Below>
          <Below of={[cards, coverage, recipients]}>
            <section>
              <h3>Send by</h3>
              <Checkbox.Group value={channels} onChange={setChannels}>
                <Group gap="lg">
                  {CHANNELS.map(({ value, label }) => (
                    <Checkbox key={value} value={value} label={label} />
                  ))}
                </Group>
              </Checkbox.Group>
            </section>
          </Below>
        </div>
      </div>
    </Dialog>
  );
}
