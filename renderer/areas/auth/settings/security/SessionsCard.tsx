/*
 * Lists where the account is signed in and ends sessions singly or all but the current one. Both
 * buttons go through the same `revoke` action, which takes a list and hands it to `endAll`. Ended
 * sessions are remembered by id and filtered out of the loaded list, so rows vanish without
 * another load. What could not be ended stays in the list, with the reason below it.
 */
import { Button, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { deviceText } from '#core/display/devices';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { type ActiveSession, userSettingsService } from '../../services/userSettingsService';
import { endAll, sessionDetail, sessionId } from './sessionRules';

interface SessionsCardProps {
  /** The account's own server, where that is not the health records'. */
  load?: () => Promise<ActiveSession[]>;
  /**
   * Gets what `sessionId` gives, so a replacement for `load` must deliver sessions whose id this
   * function understands.
   */
  end?: (id: string) => Promise<unknown>;
  empty?: string;
  /** Stands below the card, which has another height once the sessions have come. */
  children?: ReactNode;
}

async function loadSessions(): Promise<ActiveSession[]> {
  // Typed as unknown because the shape is checked here: anything but a list counts as no sessions.
  // A failed request still rejects and is shown as a failure.
  const sessions: unknown = await userSettingsService.getSessionsList();
  return Array.isArray(sessions) ? sessions : [];
}

/** Where the account is signed in, and the way to end it there. */
export function SessionsCard({
  load = loadSessions,
  end = userSettingsService.revokeSessionById,
  empty = 'No other active sessions.',
  children,
}: SessionsCardProps) {
  const loaded = useLoaded({ load });
  const [ended, setEnded] = useState<string[]>([]);
  // Taken from the filtered list, the empty text also appears once the last session shown has been
  // ended.
  const sessions = (loaded.data ?? []).filter(session => !ended.includes(sessionId(session)));
  const others = sessions.filter(session => !session.isCurrentSession);

  // Throws when some are left, so that the action reports it. If 2 of 3 end, `left` is 1 and the
  // message starts "1 of 3 sessions are still signed in."
  const revoke = useAction(async (revoked: ActiveSession[]) => {
    const result = await endAll(revoked, end);
    // Must come before the throws below: sessions that did end have to leave the list even if
    // others failed.
    setEnded(now => [...now, ...result.ended]);
    const left = revoked.length - result.ended.length;
    if (left === 0) return;
    // For a single session a count would say nothing, so the server's reason stands alone, or a
    // general text if it gave none.
    if (revoked.length === 1) throw new Error(result.reason || 'Failed to revoke session.');
    throw new Error(`${left} of ${revoked.length} sessions are still signed in. ${result.reason}`);
  });
  // `running` holds the arguments of the current run, the first being the list of sessions.
  // Signing out everywhere else therefore shows every other row as loading, a single revoke only
  // its own.
  const isEnding = (session: ActiveSession) => revoke.running?.[0].includes(session) ?? false;

  const card = (
    <PageCard
      title="Active sessions"
      tools={
        others.length > 0 && (
          <Button variant="default" size="xs" disabled={revoke.busy} onClick={() => revoke.run(others)}>
            Sign out everywhere else
          </Button>
        )
      }
    >
      <Text className="us-about" size="sm" c="dimmed">
        Everywhere your account is currently signed in.
      </Text>
      <Loaded
        from={loaded}
        failed="Your sessions could not be loaded."
        skeleton={
          <Text role="status" size="sm" mt="sm">
            Loading sessions…
          </Text>
        }
        isEmpty={() => sessions.length === 0}
        empty={
          <Text size="sm" mt="sm">
            {empty}
          </Text>
        }
      >
        {() =>
          sessions.map(session => (
            <div key={sessionId(session)} className="us-row">
              <div>
                <strong className="us-device">{deviceText(session.device ?? '') || 'Unknown device'}</strong>{' '}
                {session.isCurrentSession && <Tag color="good">This device</Tag>}
                <small>{sessionDetail(session)}</small>
              </div>
              {!session.isCurrentSession && (
                <Button
                  variant="default"
                  size="xs"
                  loading={isEnding(session)}
                  disabled={revoke.busy}
                  onClick={() => revoke.run([session])}
                >
                  Revoke
                </Button>
              )}
            </div>
          ))
        }
      </Loaded>
      {revoke.error && (
        <Text role="alert" size="sm" c="red.7" mt="sm">
          {revoke.error}
        </Text>
      )}
    </PageCard>
  );
  // The children go through `Below` with this card's load, since the height of the card changes
  // when the sessions arrive.
  return (
    <>
      {card}
      {children && <Below of={[loaded]}>{children}</Below>}
    </>
  );
}
