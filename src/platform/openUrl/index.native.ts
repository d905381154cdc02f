import { Linking } from 'react-native';

export const openUrl = async (url: string): Promise<void> => void (await Linking.openURL(url));
