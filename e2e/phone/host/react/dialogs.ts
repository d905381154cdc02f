import type { PhonePlatform, SystemAlert } from '../../phone';
import { type Foreign, fromApp, Misuse } from '../realm';
import type { ShowAbove, System } from '../system';
import type { Parts } from './reactModules';

interface Choice {
  text: string;
  choose(): void;
}

function showAlert(system: System, title: unknown, message: unknown, choices: Choice[]) {
  const alert: SystemAlert = {
    title: `${title ?? ''}`,
    message: `${message ?? ''}`,
    buttons: choices.map(({ text }) => text),
    press(text) {
      const choice = choices.find((each) => each.text === text);
      if (!choice) {
        throw new Error(`The alert has no "${text}", but ${choices.map((each) => each.text)}.`);
      }
      choice.choose();
    },
  };
  system.alerts.push(alert);
  return alert;
}

/** Android's alert has three places for buttons, and shows them in this order. */
const PLACES = { buttonNeutral: -3, buttonNegative: -2, buttonPositive: -1 } as const;

function androidAlerts(system: System, enter: (call: () => unknown) => void) {
  let dismissOpen: (() => void) | undefined;
  return {
    getConstants: () => ({ buttonClicked: 'buttonClicked', dismissed: 'dismissed', ...PLACES }),
    showAlert(config: Foreign, _failed: Foreign, act: Foreign) {
      // Android stores an alert of an app in the background, and never shows it.
      if (system.activity === 'background') return;
      dismissOpen?.();
      const end = (...answer: unknown[]) => {
        dismissOpen = undefined;
        enter(() => act(...answer));
      };
      const choices = Object.entries(PLACES).flatMap(([place, which]) =>
        config[place] === undefined
          ? []
          : [{ text: config[place], choose: () => end('buttonClicked', which) }],
      );
      const alert = showAlert(system, config.title, config.message, choices);
      dismissOpen = () => {
        system.alerts = system.alerts.filter((other) => other !== alert);
        end('dismissed');
      };
    },
  };
}

const androidDialogs = (
  system: System,
  enter: (call: () => unknown) => void,
  showAbove: ShowAbove,
): Parts => ({
  DialogManagerAndroid: androidAlerts(system, enter),
  ShareModule: {
    getConstants: () => ({}),
    async share({ message }: Foreign) {
      showAbove<void>((close) => system.shareSheets.push({ text: message, close }));
      // Android reports this as soon as the sheet is open, and nothing when it is closed.
      return { action: 'sharedAction' };
    },
  },
});

const iosDialogs = (system: System, enter: (call: () => unknown) => void): Parts => ({
  AlertManager: {
    alertWithArgs(config: Foreign, answer: Foreign) {
      if (config.type && config.type !== 'default') {
        throw new Misuse('This phone has no alert with a text field yet.');
      }
      // Each button is an object with one key. The answer contains that key.
      const buttons: [string, string][] = fromApp<Record<string, string>[]>(
        config.buttons ?? [],
      ).flatMap((button) => Object.entries(button));
      const choices = buttons.map(([key, text]) => ({
        text,
        choose: () => enter(() => answer(key)),
      }));
      showAlert(system, config.title, config.message, choices);
    },
  },
  ActionSheetManager: {
    getConstants: () => ({}),
    showActionSheetWithOptions(config: Foreign, answer: Foreign) {
      const choices = fromApp<string[]>(config.options).map((text, index) => ({
        text,
        choose: () => enter(() => answer(index)),
      }));
      showAlert(system, config.title, config.message, choices);
    },
    showShareActionSheetWithOptions(config: Foreign, _failed: Foreign, done: Foreign) {
      const close = () => enter(() => done(true, null));
      system.shareSheets.push({ text: config.message, close });
    },
  },
});

export const dialogs = (
  platform: PhonePlatform,
  system: System,
  enter: (call: () => unknown) => void,
  showAbove: ShowAbove,
): Parts => (platform === 'android' ? androidDialogs : iosDialogs)(system, enter, showAbove);
