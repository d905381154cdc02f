import { useEffect, useState } from 'react';
import {
  type AuthPublicConfig,
  emptyPublicAuthConfig,
  loadAuthPublicConfig,
} from '@/service/sign-in/phoneLogin';

/** Asks the service once for each mounted screen; until it answers the defaults hold. */
export function useAuthPublicConfig(): AuthPublicConfig {
  const [config, setConfig] = useState(emptyPublicAuthConfig);
  useEffect(() => {
    void loadAuthPublicConfig().then(setConfig);
  }, []);
  return config;
}
