/** The code scanner, and what a scanned code opens. */
export const scan = {
  // Camera and pictures
  scan_qr: '扫描二维码',
  scan_title: '扫一扫',
  scan_code: '扫一扫',
  scan_hint: '扫描Vantorel二维码，可加入群聊、添加或接受共享机器、确认登录',
  scan_choose_image: '从相册选择二维码',
  scan_photo_permission: '请允许访问照片，以选择二维码图片',
  scan_image_invalid: '图片中没有可识别的Vantorel二维码',
  scan_image_failed: '无法读取这张图片，请选择更清晰的二维码图片。',
  scan_camera_unavailable: '相机当前不可用，可以从相册选择二维码图片。',
  camera_permission_title: '需要相机权限',
  camera_permission_message: '请允许使用相机，以扫描二维码',

  // What a code asks for
  scan_pair_approve_title: '连接这台电脑？',
  scan_pair_approve_body:
    '扫描到的内容将作为配对码发送。显示它的电脑可能获得你账号的全部权限，请只确认你自己发起的连接。',
  scan_login_approve_title: '在另一台设备上登录？',
  scan_login_approve_body: '显示这个二维码的设备将能完全访问你的账号和机器。请只确认你发起的登录。',
  scan_result_login: '确认在新设备上登录',
  scan_result_room_access: '当前群聊授权已确认',
  device_sign_in_unconfirmed:
    '尚未确认那台设备是否已登录。可在个人资料的「登录设备」中查看，或退出它的登录。',
  scan_result_pair: '机器配对成功',
  scan_result_share: '已接受机器分享',
  share_redeem_failed: '接受共享失败',
} as const;
