import { Alert } from '@mantine/core';
import { useState } from 'react';
import { orderedRolesOf } from '#areas/auth/shared/roleRouting';
import type { StoredSessionUser } from '#core/session/sessionStore';

const ADMINISTRATORS = ['admin', 'super_admin', 'superadmin'];

interface AccessNoticeProps {
  user: StoredSessionUser;
  /** Whose dashboard this is: "doctor". */
  access: string;
  /** The roles that work here, besides administrators. */
  entitled: readonly string[];
}

/** Somebody else's role is let in; the server decides what they may read, and they are told why things lack. */
export function AccessNotice({ user, access, entitled }: AccessNoticeProps) {
  const [closed, setClosed] = useState(false);
  if (closed || orderedRolesOf(user).some(each => ADMINISTRATORS.includes(each) || entitled.includes(each))) {
    return null;
  }
  return (
    <Alert color="warning" mb="md" withCloseButton closeButtonLabel="Close" onClose={() => setClosed(true)}>
      Your account does not have {access} access. Some features may be restricted.
    </Alert>
  );
}
