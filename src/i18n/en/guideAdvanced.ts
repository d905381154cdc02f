/** The documentation page: the command line, custom agents and chat services. */
export const guideAdvanced = {
  // The command line
  docs_cli_ref: 'Command reference',
  docs_cli_title: 'Set up a machine from its terminal',
  docs_cli_intro2:
    'The first run shows a QR code and a pairing code. Scan the QR code with your phone or enter the pairing code under Add machine. You can then close the terminal; Vantorel keeps running in the background.',
  docs_cli_intro:
    'For daily use one command is enough: vantorel pairs the machine if needed and starts the background service.',
  docs_cli_commands_title: 'Commands',
  docs_cli_flags_title: 'Options',
  docs_cli_flag_name_desc:
    'The name that this machine gets in your account. Without it, the host name is used.',
  docs_cli_flag_api_desc: 'Another server address, for this run only.',
  docs_cli_flag_version_desc: 'Shows the installed version.',
  docs_cli_note:
    'The server, the pairing and your custom Agents are kept in ~/.vantorel/config.json on this machine.',
  docs_cmd_smart_start: 'Pairs this machine if needed, then starts the background service.',
  docs_cmd_pair: 'Pairs this machine again with a new QR code and pairing code.',
  docs_cmd_start: 'Starts the background service, now and whenever the computer starts.',
  docs_cmd_stop: 'Stops the background service and ends remote access.',
  docs_cmd_status: 'Shows whether the background service is online and where its logs are.',
  docs_cmd_logs: 'Shows the latest 100 lines of the log.',
  docs_cmd_upgrade: 'Upgrades the command-line tool to the latest release.',

  // Custom agents
  docs_custom_agent_arch_tip: 'Longer samples will get a page of their own.',
  docs_custom_agent_title: 'Custom Agent integration',
  docs_custom_agent_intro2:
    'Connect an Agent of your own through one local command. Vantorel asks the command what it can do, starts it for each message and shows its reply as it is written.',
  docs_custom_agent_card_caps_title: '1. Declare capabilities',
  docs_custom_agent_card_caps_desc:
    'Called with /caps, the command prints its name, its models and whether it can resume a conversation.',
  docs_custom_agent_card_run_title: '2. Receive one turn',
  docs_custom_agent_card_run_desc:
    'Called with /run, it reads the user’s message from standard input. Everything else arrives as options.',
  docs_custom_agent_card_events_title: '3. Stream events',
  docs_custom_agent_card_events_desc:
    'It writes one JSON object per line to standard output and ends the turn with final.',
  docs_custom_agent_flow_title: 'Data flow',
  docs_custom_agent_flow_desc:
    'One /caps call when the Agent is registered, then one /run call for each message.',
  docs_custom_agent_events_title: 'Event format',
  docs_custom_agent_events_desc: 'The state field says what a line of output is.',
  docs_custom_agent_event_delta:
    'A piece of the reply, shown as it arrives. With thinking set to true, it is shown as reasoning.',
  docs_custom_agent_event_final:
    'The turn is complete. Every successful reply ends with this event, which can carry the token usage and the Agent’s own session ID.',
  docs_custom_agent_event_error: 'The turn failed. The user sees the message.',
  docs_custom_agent_event_tool_call:
    'The Agent is using one of its own local tools. Vantorel shows this as progress and runs nothing itself.',
  docs_custom_agent_event_tool_result: 'The result of that tool, shown as progress.',
  docs_custom_agent_first_event_tip:
    'Begin with a delta, so that the user sees at once that work has started: {"state":"delta","text":"Reading the project…\\n"}',
  docs_custom_agent_resume_title: 'Resume a conversation',
  docs_custom_agent_resume_desc:
    'If /caps declares resume, put your own session ID into the agentSessionId field of the final event. The next turn receives it through --resume. Your Agent keeps the context itself.',
  docs_custom_agent_attachments_title: 'Attachments and working directory',
  docs_custom_agent_attachments_desc:
    'The project’s directory arrives through --workdir, attached files through --attachment as absolute paths on the computer.',
  docs_custom_agent_boundaries_title: 'Limits of the contract',
  docs_custom_agent_boundary_start:
    'start and init are internal events. Do not print them to report success.',
  docs_custom_agent_boundary_notify:
    'notify is reserved for messages that an Agent sends on its own. It has no effect yet.',
  docs_custom_agent_boundary_internal:
    'Relay frames, database tables, the built-in adapters and the layout of the local configuration file can change at any time. Do not rely on them.',
  docs_custom_agent_intro:
    'In short: write a command that answers two calls, then register it on the machine.',
  docs_custom_agent_proto_title: 'Minimal protocol',
  docs_custom_agent_proto_caps:
    '/caps prints one JSON object: name, models, defaultModel, mode "spawn" and resume.',
  docs_custom_agent_proto_run:
    '/run reads the message from standard input. It can receive --workdir, --session, --model, --resume and --attachment.',
  docs_custom_agent_proto_events:
    'The reply is made of delta, tool-call and tool-result events and ends with final or error.',
  docs_custom_agent_register_title: 'Register the Agent',
  docs_custom_agent_tip: 'Start from the sample below and replace its reply with your own.',
  docs_custom_agent_node_demo: 'Node.js sample',
  docs_custom_agent_node_intro: 'A complete Agent in JavaScript, ready to run.',
  docs_custom_agent_python_demo: 'Python sample',
  docs_custom_agent_python_intro: 'A complete Agent in Python, ready to run.',
} as const;
