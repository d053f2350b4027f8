import { formatDateTime } from '#core/kit/dates';

interface LastChangeProps {
  of: { changeReason: string; changedByEmail: string; changedAt: string } | undefined;
}

/** Whoever changes a record of the authority reads why it is as it is. */
export const LastChange = ({ of }: LastChangeProps) =>
  of?.changeReason ? (
    <p className="la-note">
      Last changed {formatDateTime(of.changedAt)} by {of.changedByEmail}: {of.changeReason}
    </p>
  ) : null;
