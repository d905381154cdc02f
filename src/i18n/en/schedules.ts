/** Scheduled tasks of a conversation or a room. */
export const schedules = {
  schedules_title: 'Scheduled tasks',
  schedules_failed: 'Unable to load or save scheduled tasks. Please retry.',
  schedules_work: 'Work instructions',
  schedules_time: 'Schedule',
  schedules_replaces: 'On another device (saving replaces it)',
  schedules_pause: 'Pause',
  schedules_resume: 'Resume',
  schedules_kind_once: 'One time',
  schedules_kind_interval: 'Fixed interval',
  schedules_kind_calendar: 'Recurring',
  schedules_state_active: 'Active',
  schedules_state_paused: 'Paused',
  schedules_state_ended: 'Ended',
  schedules_state_deleted: 'Deleted',
} as const;
