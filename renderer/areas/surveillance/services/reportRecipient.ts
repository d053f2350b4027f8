import { asText, type Fields } from '#core/kit/answers';
import { type RecordBy, recordReader, text } from '#core/kit/records';

const frequency = text('frequency');

/** Somebody who gets reports: by name, with an address, and how often. */
export const reportRecipientOf = recordReader('recipient', {
  name: text('name', 'recipientName'),
  email: text('email', 'recipientEmail'),
  /** How often they get reports, else what they are. */
  roles: (recipient: Fields) => {
    const often = frequency(recipient);
    if (often) return [often];
    return Array.isArray(recipient.roles) ? recipient.roles.map(asText).filter(Boolean) : [];
  },
});
export type ReportRecipient = RecordBy<typeof reportRecipientOf>;
