import type { TFunction } from 'i18next';
import { useCallback, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { serviceNow } from '@/service/http/serviceClock';
import { currentMinute, followMinutes } from './minutes';

/** For a time that the service has given. Empty for an invalid time. A time in the future counts as "just now". */
export function relativeTime(time: string, t: TFunction, now = serviceNow()): string {
  const minutes = Math.floor((now - Date.parse(time)) / 60_000);
  if (Number.isNaN(minutes)) return '';
  if (minutes < 1) return t('time_just_now');
  if (minutes < 60) return t('time_minutes_ago', { count: minutes });
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return t('time_hours_ago', { count: hours });
  return t('time_days_ago', { count: Math.floor(hours / 24) });
}

/**
 * Returns a function that says how long ago an ISO time was. The function changes only with the language, but the
 * component is rendered again each minute.
 */
export function useRelativeTime(): (time: string) => string {
  const { t } = useTranslation();
  useSyncExternalStore(followMinutes, currentMinute);
  return useCallback((time) => relativeTime(time, t), [t]);
}
