import { ApiError, isDepartmentRefusal, statusOf } from '#core/http/ApiError';
import type { BirthDesk } from './birthDesks';

/** A doctor who is refused for their role hears which right is missing. */
export const withDeniedRight = (error: unknown, desk: BirthDesk, action: 'create' | 'delete'): unknown =>
  desk === 'doctor' && statusOf(error) === 403 && !isDepartmentRefusal(error as ApiError)
    ? new ApiError(
        `Access denied. User with role(s) [Doctor] does not have permission to ${action} birth records.`,
        { status: 403 },
      )
    : error;
