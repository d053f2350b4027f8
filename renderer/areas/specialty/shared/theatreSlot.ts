/** What a clinic asks of the theatre's coordinator for one of its waiting patients. */
export interface TheatreSlotRequest {
  /** Left out where any available theatre will do. */
  theatreId?: string;
  theatreName: string | null;
  scheduledStart: string;
  durationMinutes: number;
  notes?: string;
  surgeonId?: string;
  surgeonNameSnapshot?: string;
  anesthetistId?: string;
  anesthetistNameSnapshot?: string;
  assistingSurgeons?: readonly { id: string; name: string }[];
  /** How many people of each kind, and a note. */
  teamRequest?: Readonly<Record<string, number | string>>;
}

/** A booking as a row of a waiting list shows it. */
export interface TheatreBookingLiveStatus {
  status: string;
  scheduledStart: string;
  theatreName: string | null;
}
